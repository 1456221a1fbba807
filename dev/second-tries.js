/** Names the tests that have passed at the second try only: one that is often among them has a fault, or finds one. */
export default class SecondTries {
  /** @param {import('vitest/node').TestCase} test */
  onTestCaseResult(test) {
    if (test.diagnostic()?.flaky)
      console.log(`↻ passed at the second try: ${test.module.relativeModuleId} > ${test.fullName}`);
  }
}
