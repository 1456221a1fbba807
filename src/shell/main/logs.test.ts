/*
 * Checks against real files in a temporary folder that crash records and log tails come out
 * redacted, cut to size and without failing. The folder is removed after the last test.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { userDataPath } from '../../desktop/main/files';
import { appendRuntimeCrash } from './crash-log';
import { readDiagnosticTail, tailLines } from './logs';

const folder = mkdtempSync(join(tmpdir(), 'virda-logs-'));
beforeAll(() => vi.stubEnv('XDG_CONFIG_HOME', folder));
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test('a crash is one line of JSON, without the keys that its message quotes', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  appendRuntimeCrash('uncaughtException', { message: 'refused: {"apiKey":"plain-value"}\nagain', stack: undefined });
  const lines = readFileSync(userDataPath('runtime-crash.log'), 'utf8').split('\n');
  // The second element is the empty text after the closing line break; the break inside the
  // message stays escaped in the JSON.
  expect(lines).toHaveLength(2);
  expect(JSON.parse(lines[0] ?? '')).toMatchObject({
    kind: 'uncaughtException',
    detail: { message: 'refused: {"apiKey":"[已隐藏]"}\nagain' },
    safeRenderMode: false,
  });
});

test('the diagnostic tail shows the end of a long log, and nothing where there is no log', () => {
  const log = join(folder, 'long.log');
  // The long first line exceeds the 512 KiB that are read, so reading starts in its middle; of the
  // 1002 lines then left, 500 stay.
  writeFileSync(log, `first ${'x'.repeat(2_000_000)}\n${'line\n'.repeat(1000)}last`);
  const tail = readDiagnosticTail(log).split('\n');
  expect(tail).toHaveLength(500);
  expect(tail.at(-1)).toBe('last');
  expect(readDiagnosticTail(join(folder, 'none.log'))).toBe('');
  expect(readDiagnosticTail(folder)).toBe('');
});

test('a tail is cut by characters first, then by lines, of which at least 20 stay', () => {
  const text = Array.from({ length: 30 }, (_, i) => `line ${i}`).join('\r\n');
  expect(tailLines(text).split('\n')).toHaveLength(30);
  expect(tailLines(text, 5).split('\n')).toHaveLength(20);
  expect(tailLines(text, 500, 10)).toBe('8\nline 29');
});
