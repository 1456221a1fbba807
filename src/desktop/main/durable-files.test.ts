/*
 * Replaces an old `list.json` through `putInPlace` and compares the whole folder afterwards, so
 * that a temporary file left behind shows as well as wrong content.
 */
import { linkSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { putInPlace } from './durable-files';

let folder: string;
let path: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'durable-'));
  path = join(folder, 'list.json');
  writeFileSync(path, 'old');
  return () => rmSync(folder, { recursive: true });
});

const contents = () =>
  Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]));

test('what a crash has left gives way, and is not written through to another file', async () => {
  writeFileSync(join(folder, 'own.txt'), 'own');
  // A hard link gives `own.txt` a second name at the temporary path. Writing there without
  // removing that name first would turn "own" into "new".
  linkSync(join(folder, 'own.txt'), `${path}.tmp`);
  await putInPlace(path, (temporary) => writeFile(temporary, 'new'));
  expect(contents()).toEqual({ 'list.json': 'new', 'own.txt': 'own' });
});

test.each([
  ['the disk is full halfway', new AbortController().signal, 'ENOSPC'],
  ['nobody wants it any more', AbortSignal.abort(new Error('cancelled')), 'cancelled'],
])('when %s, the old file stays and nothing of the new one does', async (_, signal, reason) => {
  // Leaves two of three letters behind. With an aborted signal it ends normally, and the failure
  // comes from the check just before the renaming.
  const write = async (temporary: string) => {
    await writeFile(temporary, 'ne');
    if (!signal.aborted) throw new Error('ENOSPC');
  };
  await expect(putInPlace(path, write, { signal })).rejects.toThrow(reason);
  expect(contents()).toEqual({ 'list.json': 'old' });
});
