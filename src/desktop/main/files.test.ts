/*
 * Tries `changeJSON` on files that are absent, sound, damaged, of another kind or held by another
 * program. What cannot be used is kept aside, but a failed reading must never pass for an empty
 * file.
 */
import * as fs from 'node:fs';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { isRecord } from '../../contract/plain';
import { changeJSON } from './files';

// Keeps the real functions, but lets a test replace one of them.
vi.mock('node:fs', { spy: true });

let folder: string;
let path: string;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  folder = mkdtempSync(join(tmpdir(), 'files-'));
  path = join(folder, 'list.json');
  return () => {
    vi.restoreAllMocks();
    rmSync(folder, { recursive: true });
  };
});

/**
 * Without usable content, `content` is undefined and spreads to nothing, which leaves `{ added: 1
 * }`.
 */
const add = () => changeJSON(path, isRecord, (content) => ({ ...content, added: 1 }));

test.each([
  ['none', null, { added: 1 }, 0],
  ['one of the kind', '{"old":1}', { old: 1, added: 1 }, 0],
  ['a damaged one', '{"old":', { added: 1 }, 1],
  ['one of another kind', '[1]', { added: 1 }, 1],
])('a change finds the content of a file: %s', async (_, before, after, kept) => {
  if (before) writeFileSync(path, before);
  await add();
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual(after);
  const aside = readdirSync(folder).filter((name) => name.includes('unreadable'));
  expect(aside.map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual(kept ? [before] : []);
});

test('a file that another program holds is no empty one: it stays, and the change fails', async () => {
  writeFileSync(path, '{"old":1}');
  const held = Object.assign(new Error('held'), { code: 'EBUSY' });
  vi.mocked(fs.readFileSync).mockImplementation(() => {
    throw held;
  });
  // Whoever asks meanwhile is answered, after each try.
  const answered = new Set<number>();
  // Notes how many tries there have been whenever the event loop gets a turn. More than three
  // different counts show that the waits between tries do not block it.
  const asking = setInterval(() => answered.add(vi.mocked(fs.readFileSync).mock.calls.length));
  // Fails at the eighth try, after seven waits of 10 to 640 ms, 1270 ms together.
  await expect(add()).rejects.toThrow(held);
  clearInterval(asking);
  expect(answered.size).toBeGreaterThan(3);
  // The real function must be back before the file can be compared.
  vi.mocked(fs.readFileSync).mockRestore();
  expect(readFileSync(path, 'utf8')).toBe('{"old":1}');
  expect(readdirSync(folder)).toEqual(['list.json']);
});
