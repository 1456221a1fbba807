/*
 * Plays several runs of the application in one process, to check which projects are refused after
 * a run that ended badly. Each start() is a new run with fresh module state, and the note in the
 * user data folder is what it finds of the one before. A start() with no finish() before it
 * follows a failed run, so where finish() is called decides the outcome.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { newUserData } from '../test-user-data';

let folder: string;

beforeEach(() => {
  const userData = newUserData();
  folder = userData.folder;
  return userData.remove;
});

const note = () => join(folder, 'user-data', 'being-read.json');

/** The application as it starts. */
async function start() {
  // Without the reset, the lists that last-readings keeps in memory would outlive the run.
  vi.resetModules();
  (await import('electron')).app.setPath('userData', join(folder, 'user-data'));
  const { startRuntimeHealth, finishRuntimeHealth } = await import('../../../shell/main/runtime-health');
  const { noteBuilding, readNoted } = await import('./last-readings');
  startRuntimeHealth(false);
  const read = (isShown: boolean, answer: () => Promise<string> = async () => 'canvas') =>
    readNoted('/clients/villa', { read: answer, refusal: 'left alone', isShown });
  const build = (isOver: boolean) => noteBuilding('/clients/villa', isOver);
  return { read, build, finish: finishRuntimeHealth };
}

test('a project whose reading ended the last run is read when the user wants it, and not before', async () => {
  const crashed = await start();
  expect(await crashed.read(false)).toBe('canvas');
  // The note is written before the reader is called, so once begun() runs the path is on the disk.
  // The reader never settles, so nothing takes it off again.
  await new Promise<void>((begun) => {
    const never = async () => {
      begun();
      return new Promise<string>(() => {});
    };
    void crashed.read(true, never);
  });

  const next = await start();
  // Only a refusal that is shown lifts itself: the first call leaves the project doubtful, the
  // second moves it to the unbuilt ones.
  expect([await next.read(false), await next.read(true)]).toEqual(['left alone', 'left alone']);
  expect([await next.read(true), await next.read(false)]).toEqual(['canvas', 'canvas']);

  next.build(true);
  await vi.waitFor(() => expect(readFileSync(note(), 'utf8')).toBe('[]'));

  // Whoever ends the application while a drive does not answer finds the project open again.
  writeFileSync(note(), '["/clients/villa"]');
  // A plain path counts only after a failed run; a record with `building` would count after this
  // one too.
  next.finish();
  expect(await (await start()).read(false)).toBe('canvas');
});

test('so is one on whose canvas the window stood still until it was closed', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const first = await start();
  first.build(false);
  expect(await first.read(true)).toBe('canvas');
  // A power cut in the first moments says nothing of the project.
  await vi.waitFor(() => expect(readFileSync(note(), 'utf8')).toBe('[]'));
  vi.advanceTimersByTime(3000);
  await vi.waitFor(() => expect(readFileSync(note(), 'utf8')).toContain('villa'));
  first.finish();
  vi.useRealTimers();

  // It stays so through a run in which nobody asks for it, and one that was killed as soon as it stood still again.
  const next = await start();
  expect(await next.read(false)).toBe('left alone');
  next.finish();
  const impatient = await start();
  expect([await impatient.read(true), await impatient.read(true)]).toEqual(['left alone', 'canvas']);
  // The reading is over, but the project stays noted until build(true).
  await vi.waitFor(() => expect(readFileSync(note(), 'utf8')).toBe('[{"building":"/clients/villa"}]'));

  const last = await start();
  expect([await last.read(true), await last.read(true)]).toEqual(['left alone', 'canvas']);
  last.build(false);
  last.build(true);
  await vi.waitFor(() => expect(readFileSync(note(), 'utf8')).toBe('[]'));
  expect(await (await start()).read(true)).toBe('canvas');
});

test('one that took long to build and is being drawn then is an ordinary one', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { build } = await start();
  build(false);
  vi.advanceTimersByTime(9000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(readFileSync(note(), 'utf8')).toContain('villa'));
  // A second beginning takes the project off the note and starts the 3000 ms anew.
  build(false);
  await vi.waitFor(() => expect(readFileSync(note(), 'utf8')).toBe('[]'));
  // Clears that timer, by now a real one, which could otherwise write after the test has ended.
  build(true);
});
