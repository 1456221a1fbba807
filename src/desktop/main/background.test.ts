/*
 * Holds `inBackground` to its two places, with real files and with named pipes that behave like
 * drives that do not answer. The reads go through Node.js's own threads, so too many silent ones
 * would stall the plain reads beside them. The queue belongs to the module and outlives a test;
 * each test therefore lets its silent reads end.
 */
import { execFileSync } from 'node:child_process';
import { closeSync, mkdtempSync, openSync, rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { inBackground } from './background';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'background-'));
  return () => rmSync(folder, { recursive: true });
});

/** A file that keeps each thread that opens it, like one on a drive that does not answer, until `answer` is called. */
function silentFile(name: string): { path: string; answer: () => void } {
  const path = join(folder, name);
  // Opening a pipe to read keeps the thread until somebody opens it to write.
  execFileSync('mkfifo', [path]);
  // Opening both ends waits for nobody, and closing them gives the readers an end of file.
  return { path, answer: () => closeSync(openSync(path, 'r+')) };
}

test.runIf(process.platform !== 'win32')(
  'drives that do not answer leave two threads for everything else',
  async () => {
    const file = join(folder, 'file');
    writeFileSync(file, 'text');
    const silent = silentFile('silent');
    const read = (drive: string, path: string) => inBackground(drive, () => readFile(path, 'utf8'));

    // All three lie on `/mnt/office`, which has not answered yet: one read runs, two wait.
    const away = ['villa', 'villa', 'flat'].map((name) => read(`/mnt/office/${name}`, silent.path));
    // They have one of the two places. All others share the second.
    expect(await Promise.all([read('/mnt/stick/a', file), read('/home/b', file)])).toEqual(['text', 'text']);

    // `/mnt/a` takes the second place, so the other three and the next read of `/home/b` wait.
    away.push(...['a', 'b', 'c', 'd'].map((name) => read(`/mnt/${name}/villa`, silent.path)));
    const late = vi.fn();
    const waiting = read('/home/b', file).then(late);
    // Enough for every thread to be lost, if these took them all.
    for (let turn = 0; turn < 20; turn++) expect(await readFile(file, 'utf8')).toBe('text');
    expect(late).not.toHaveBeenCalled();

    // Waiting reads open the pipe only after earlier ones end, so one answer would not free them
    // all.
    const answering = setInterval(silent.answer, 5);
    await waiting;
    expect(await Promise.all(away)).toHaveLength(7);
    clearInterval(answering);
  },
);

test.runIf(process.platform !== 'win32')(
  'a drive that goes silent with both places keeps them from the others for a moment only',
  async () => {
    const file = join(folder, 'file');
    writeFileSync(file, 'text');
    const silent = silentFile('silent');
    const read = (drive: string, path: string) => inBackground(drive, () => readFile(path, 'utf8'));
    await read('/mnt/office/villa', file);
    // Lets the queue note the answer. Having answered within the last second, the drive gets both
    // places for the silent reads.
    await new Promise((resolve) => setImmediate(resolve));
    const away = [1, 2, 3, 4].map(() => read('/mnt/office/villa', silent.path));
    // These wait until the silent reads are late, after 3000 ms. Then a third place opens, and
    // they pass through it one by one.
    expect(await Promise.all(['/home/b', '/home/b', '/home/c'].map((home) => read(home, file)))).toHaveLength(3);
    const answering = setInterval(silent.answer, 5);
    expect(await Promise.all(away)).toHaveLength(4);
    clearInterval(answering);
  },
);

test('a task that fails makes place for the next, and a drive that answers gets both places', async () => {
  const refused = inBackground('/home/a', async () => Promise.reject(new Error('refused')));
  await expect(refused).rejects.toThrow('refused');
  let atOnce = 0;
  let most = 0;
  const task = async () => {
    atOnce += 1;
    most = Math.max(most, atOnce);
    // Staying for a turn of the event loop lets tasks overlap, so that `most` can show it.
    await new Promise((resolve) => setImmediate(resolve));
    atOnce -= 1;
  };
  await Promise.all(Array.from({ length: 9 }, () => inBackground('/home/a', task)));
  expect(most).toBe(2);
});
