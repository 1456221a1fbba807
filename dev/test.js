/**
 * `npm test`: installs what is missing, checks types, lint and imports, builds, and runs all tests.
 * `npm test -- PATH…` runs the tests below these paths only, and builds where they need that; with `--watch`, again after each change.
 */
import { spawnSync } from 'node:child_process';
import { chmodSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { CHECKS } from './checks.js';
import { ensureChromium, ensurePackages, Missing } from './install.js';
import { removeFolder } from './remove-folder.js';
import { build } from './run.js';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
const paths = process.argv.slice(2);
try {
  ensurePackages();
  ensureChromium();
} catch (failure) {
  if (!(failure instanceof Missing)) throw failure;
  console.error(failure.message);
  finish(0, 1);
}
const folder = ownFolder();
const isWhole = paths.length === 0;
// Only the tests of the whole application, and of what stands in for Electron, run what is built.
const needsBuild = !paths.some((path) => path.startsWith('src')) || paths.some((path) => /^(tests|dev)\b/.test(path));
const failedChecks = await runChecks({ ...(needsBuild && { build: () => build() }), ...(isWhole && CHECKS) });
if (paths.includes('--watch')) process.exit(runVitest().status ?? 1);
const { passed, failed } = runTests();
finish(passed, failed + failedChecks);

/** All that tests and browsers write outside of the project goes into one folder, which goes with this process. */
function ownFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'test-'));
  // Some tests take the place of another user.
  chmodSync(folder, 0o755);
  process.on('exit', () => removeFolder(folder));
  Object.assign(process.env, {
    TMPDIR: folder,
    TEMP: folder,
    XDG_CACHE_HOME: join(folder, 'cache'),
    XDG_CONFIG_HOME: join(folder, 'config'),
  });
  return folder;
}

/** A failed check counts like a failed test. @param {Record<string, () => Promise<import('./checks.js').Result>>} checks */
async function runChecks(checks) {
  const results = await Promise.all(Object.entries(checks).map(async ([name, run]) => ({ name, ...(await run()) })));
  for (const { name, passed: sound, text } of results) console.log(sound ? `✓ ${name}` : `✗ ${name}\n${text}\n`);
  return results.filter((result) => !result.passed).length;
}

/** @param {string[]} how */
function runVitest(...how) {
  const words = ['run', '--silent=passed-only', ...how, ...paths];
  return spawnSync(process.execPath, ['node_modules/vitest/vitest.mjs', ...words], { stdio: 'inherit' });
}

function runTests() {
  const report = join(folder, 'report.json');
  const { status } = runVitest(
    '--reporter=default',
    '--reporter=./dev/second-tries.js',
    '--reporter=json',
    `--outputFile.json=${report}`,
  );
  try {
    const { numPassedTests, numFailedTests, numFailedTestSuites } = JSON.parse(readFileSync(report, 'utf8'));
    // A file that could not be loaded, or an error outside of any test, fails the run without a failed test.
    const otherFailure = status !== 0 && numFailedTests === 0 ? Math.max(1, numFailedTestSuites) : 0;
    return { passed: numPassedTests, failed: numFailedTests + otherFailure };
  } catch {
    return { passed: 0, failed: 1 };
  }
}

/** @param {number} passed @param {number} failed */
function finish(passed, failed) {
  console.log(`${passed} passed, ${failed} failed`);
  process.exit(failed === 0 && passed > 0 ? 0 : 1);
}
