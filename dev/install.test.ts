/*
 * Tests how Electron is found and npm packages are installed without starting a program:
 * `spawnSync` is replaced, and `ends` decides how each call ends. A test sets platform and
 * failures first, then calls, then looks at the answer or the recorded calls.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import { electronProgram } from './electron-program.js';
import { ensurePackages } from './install.js';

// With `spy`, functions keep their real behaviour until a test replaces it, so files are really
// read except where mocked below.
vi.mock('node:child_process', { spy: true });
vi.mock('node:fs', { spy: true });
vi.mock('node:module', () => ({ createRequire: () => () => 'the program' }));

const { platform } = process;
/** What each program that is started ends with, by its first word. */
let ends: Record<string, number>;

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  ends = {};
  vi.mocked(spawnSync).mockImplementation((_program, words = []) => {
    // The first word listed in `ends` decides: with `{ '--version': 127 }` a call containing that
    // word ends with 127, any other with 0.
    const status = ends[words.find((word) => word in ends) ?? ''] ?? 0;
    return { status, stdout: '', stderr: status ? 'no library' : '' } as never;
  });
  // Vitest runs the returned function after each test.
  return () => {
    Object.defineProperty(process, 'platform', { value: platform });
    vi.unstubAllEnvs();
    vi.restoreAllMocks();
  };
});

const FETCH = 'node_modules/electron/install.js';

test.each([
  ['linux', {}, 'the program'],
  ['linux', { [FETCH]: 1 }, null],
  ['linux', { '--version': 127 }, null],
  ['win32', {}, 'the program'],
  ['win32', { [FETCH]: 1 }, 'could not be fetched'],
  ['darwin', { '--version': 1 }, 'no library'],
])('on %s with %o, the application runs in %s', (name, failures, expected) => {
  Object.defineProperty(process, 'platform', { value: name });
  Object.assign(ends, failures);
  // A failure with an expected text must throw it; one with null must return null.
  if (Object.keys(failures).length > 0 && expected) expect(electronProgram).toThrow(expected);
  else expect(electronProgram()).toBe(expected);
});

test('behind a proxy, and where the first address is closed, Electron comes from a mirror', () => {
  Object.defineProperty(process, 'platform', { value: 'win32' });
  vi.stubEnv('ELECTRON_MIRROR', undefined);
  // Only the first call fails; later ones fall back to the implementation from `beforeEach`.
  vi.mocked(spawnSync).mockReturnValueOnce({ status: 1 } as never);
  expect(electronProgram()).toBe('the program');
  const [first, second] = vi
    .mocked(spawnSync)
    .mock.calls.slice(-3)
    .map(([, , options]) => options?.env);
  expect(first).toMatchObject({ ELECTRON_GET_USE_PROXY: '1' });
  expect(first).not.toHaveProperty('ELECTRON_MIRROR');
  expect(second?.ELECTRON_MIRROR).toMatch(/^https:/);
});

test('on Windows, packages are installed by the script that npm names', () => {
  Object.defineProperty(process, 'platform', { value: 'win32' });
  vi.stubEnv('npm_execpath', 'C:\\npm\\npm-cli.js');
  vi.mocked(existsSync).mockReturnValue(true);
  const locked = (version: string) => JSON.stringify({ packages: { 'node_modules/one': { version } } });
  // The installed versions are read first, then the wanted ones: 1 differs from 2, so npm runs.
  vi.mocked(readFileSync).mockReturnValueOnce(locked('1')).mockReturnValueOnce(locked('2'));
  ensurePackages();
  const words = expect.arrayContaining(['C:\\npm\\npm-cli.js', 'install']);
  expect(spawnSync).toHaveBeenLastCalledWith(process.execPath, words, expect.anything());
});
