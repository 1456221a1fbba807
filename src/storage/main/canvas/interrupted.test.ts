/*
 * Plays a power cut at each watched disk call of a save: the project folder is copied just before
 * the call, and later each copy is loaded as if the program had started anew. A copy must hold the
 * state before the save or the one after it, and must take another change. The mocked modules
 * carry the hook. Since no Worker can be made here, inFileThread falls back to takeStep in this
 * process, where the hook sees the calls.
 */
import { cpSync, existsSync, rmSync, writeFileSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import type { CanvasState } from '../../../contract/canvas-state';
import { canvasCache } from './canvas-cache';
import { canvasFilePaths } from './canvas-paths';
import { loadCanvasState } from './load-canvas';
import { compactCanvas, saveCanvas, saveCanvasDiff } from './save-canvas';
import { canvasOf, card, change, newProjectFolder } from './test-canvas';

/** Runs before every call that changes something on the disk. */
const disk = vi.hoisted(() => ({
  beforeStep: () => {},
  // Hoisted, because the mock factories run before the imports of this module. Functions that are
  // not named pass through as they are.
  watched<Functions extends object>(functions: Functions, names: string[]): Functions {
    const watch = (name: string, run: (...values: unknown[]) => unknown) =>
      names.includes(name)
        ? (...values: unknown[]) => {
            // Before the call, so a copy lacks this step and shows what the earlier ones have
            // done. The hook is looked up anew on each call, which lets a test exchange it.
            disk.beforeStep();
            return run(...values);
          }
        : run;
    return Object.fromEntries(Object.entries(functions).map(([name, run]) => [name, watch(name, run)])) as Functions;
  },
}));
vi.mock('node:fs/promises', async (original) =>
  disk.watched(await original<object>(), ['open', 'rename', 'copyFile', 'truncate', 'rm', 'mkdir']),
);
// cpSync must stay off this list: the hook itself calls it and would never end.
vi.mock('node:fs', async (original) =>
  disk.watched(await original<object>(), [
    'openSync',
    'writeFileSync',
    'fsyncSync',
    'fdatasyncSync',
    'renameSync',
    'copyFileSync',
  ]),
);
// Without threads, all steps are taken here.
vi.mock('node:worker_threads', () => ({}));

/**
 * Grows through a whole test, so its length gives each copy a name of its own.
 */
const moments: string[] = [];
let project: string;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  project = newProjectFolder();
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => {
    for (const folder of [project, ...moments.splice(0)]) rmSync(folder, { recursive: true });
    vi.restoreAllMocks();
  };
});

/**
 * Without clearing the cache, the answer could come from memory instead of the files.
 */
async function stateIn(folder: string): Promise<CanvasState | null> {
  canvasCache.clear();
  return (await loadCanvasState(folder)).state;
}

/** Saves, and looks at the folder as a power cut at any step of it would leave it. */
async function saveStepByStep(save: () => Promise<{ ok: boolean }>): Promise<void> {
  const before = await stateIn(project);
  const from = moments.length;
  disk.beforeStep = () => {
    const moment = `${project}-${moments.length}`;
    moments.push(moment);
    cpSync(project, moment, { recursive: true });
  };
  expect(await save()).toMatchObject({ ok: true });
  // Off again before the copies are loaded and changed, or those steps would be copied, too.
  disk.beforeStep = () => {};
  const after = await stateIn(project);

  // For example, before, before, after passes; before, after, before fails at the third copy.
  let saved = false;
  for (const moment of moments.slice(from)) {
    const found = await stateIn(moment);
    expect([before, after]).toContainEqual(found);
    // Once it is there it stays.
    saved ||= JSON.stringify(found) !== JSON.stringify(before);
    if (saved) expect(found).toEqual(after);
    // Without a canvas there is nothing to apply a difference to, as before the very first save.
    if (!found) continue;
    expect(await saveCanvasDiff(moment, change({ nodeUpserts: [card('next')] }))).toMatchObject({ ok: true });
    expect(await stateIn(moment)).toEqual({ ...found, nodes: [...found.nodes, card('next')] });
  }
}

const moveAround = () =>
  saveCanvasDiff(project, change({ nodeDeletes: ['a'], nodeUpserts: [card('b', 5), card('a', 6)] }));

// Each save starts from the files that the one before has left: a first canvas, changes, a
// compaction, a change after it, and a whole canvas over an existing one.
test('a save that is cut off at any step is there whole or not at all', async () => {
  await saveStepByStep(() => saveCanvas(project, canvasOf(card('a'), card('b'), card('c'))));
  await saveStepByStep(moveAround);
  await saveStepByStep(() => saveCanvasDiff(project, change({ nodeUpserts: [card('d', 7)] })));
  await saveStepByStep(() => compactCanvas(project, true));
  await saveStepByStep(moveAround);
  await saveStepByStep(() => saveCanvas(project, canvasOf(card('c', 1), card('a', 2))));
  // Were the hook never called, the loop over the copies would pass without checking anything.
  expect(moments.length).toBeGreaterThan(30);
});

// `{}` is valid JSON but lacks the required keys, so readLine refuses it. In the last case the
// second of two lines is broken: readJournal keeps the first and warns of `trailing`.
test.each([
  ['the backup', { base: '{"broken', journal: '{}\n' }],
  ['an unfinished file', { base: '{"broken', backup: '', temp: JSON.stringify(canvasOf(card('b'))) }],
  ['a broken journal', { journal: `${JSON.stringify(change({ nodeUpserts: [card('d')] }))}\n{"broken` }],
])('so is the first save after a load from %s', async (_, contents) => {
  await saveCanvas(project, canvasOf(card('a'), card('b')));
  await moveAround();
  await compactCanvas(project, true);
  const files = canvasFilePaths(project);
  // The first save finds no base file to back up; the compaction replaces one and so leaves the
  // backup that these cases rely on.
  expect(existsSync(files.backup)).toBe(true);
  for (const [name, content] of Object.entries(contents)) writeFileSync(files[name as keyof typeof files], content);
  await saveStepByStep(moveAround);
});
