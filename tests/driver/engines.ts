import type { Page } from 'playwright-core';

/** What a user does to set up an AI engine; the settings are open on their page. */
export function engines(page: Page) {
  return {
    async chooseEngine(label: string): Promise<void> {
      await page.click('#eng-picker-btn');
      await page
        .locator('#eng-picker-menu')
        .getByRole('option', { name: new RegExp(`^${label}`) })
        .click();
    },

    /** Answers the line that tells how the test has ended. */
    async testEngine(): Promise<string> {
      await page.click('#eng-test');
      const line = page.locator('#eng-test-result', { hasText: /^[✓×]/ });
      return line.innerText();
    },
  };
}
