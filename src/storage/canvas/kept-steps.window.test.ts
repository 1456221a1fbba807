/*
 * Leaves and reopens two projects on the one canvas and checks which undo steps each still finds.
 * The tests go through saving, opening and undoing as the program does, with files held in a test
 * disk whose requests can be held back or refused. Steps have to survive a saved change of
 * project, and have to go when the files, the remembered state or unsaved changes they rest on are
 * gone.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { historyDepth, pushUndo, redo, undo } from '../../canvas/stage/history/history';
import { nodes } from '../../canvas/stage/node-list';
import type { ProjectRecord } from '../../contract/projects';
import { openOnCanvas } from './loading';
import { doubtProjectState, forgetProjectState } from './project-cache';
import { saveCanvasNow } from './saving';
import { canvasOf, card, gate, openTestStorage, projectOf, putCard, removeCard } from './test-storage';

const desktop = openTestStorage();
const [villa, flat] = [projectOf('别墅'), projectOf('公寓')];

const shown = () => nodes.map(({ id }) => id).join(' ');

function remove(id: string): void {
  deleteNodes(new Set([id]));
  afterMutation();
}

/**
 * The save comes first because steps outlast a change of project only when nothing is unsaved at
 * that moment; the awaited answer proves it.
 */
async function switchTo(project: ProjectRecord): Promise<void> {
  expect(await saveCanvasNow()).toBe(true);
  await openOnCanvas(project);
}

beforeEach(async () => {
  desktop.before = () => {};
  // Without this, a state remembered from the test before would be opened instead of the fresh
  // files.
  for (const project of [villa, flat]) forgetProjectState(project);
  desktop.disk.set(villa.path, canvasOf([card('a'), card('b'), card('c')]));
  desktop.disk.set(flat.path, canvasOf([card('a'), card('f')]));
  await openOnCanvas(villa);
});

test('after a look at another project, each goes on with its own steps', async () => {
  remove('a');
  remove('b');
  await undo();
  await switchTo(flat);
  expect(historyDepth()).toEqual({ undo: 0, redo: 0 });
  remove('f');
  await switchTo(villa);
  // One of two removals was undone before leaving, so villa comes back with a step in each
  // direction: undo brings a, then two redos take a and b.
  expect(shown()).toBe('b c');
  await undo();
  expect(shown()).toBe('a b c');
  await redo();
  await redo();
  expect(shown()).toBe('c');
  await switchTo(flat);
  await undo();
  expect(shown()).toBe('a f');
});

test('a step of the whole canvas survives also when its project has to be read from the disk again', async () => {
  pushUndo();
  removeCard('a');
  afterMutation();
  await switchTo(flat);
  doubtProjectState(villa);
  await switchTo(villa);
  await undo();
  expect(shown()).toBe('a b c');
});

test('an undo while the project is still being read waits for its nodes', async () => {
  remove('a');
  await switchTo(flat);
  doubtProjectState(villa);
  const reading = gate();
  desktop.before = (name) => (name === 'canvas:load' ? reading.wait : undefined);
  const opening = openOnCanvas(villa);
  const undone = undo();
  reading.open();
  await Promise.all([opening, undone]);
  expect(shown()).toBe('a b c');
});

// The changed files are noticed only by a check that opening from memory does not await, hence the
// waiting at the end.
test.each<[string, () => unknown]>([
  ['whose files were changed elsewhere', () => desktop.disk.set(villa.path, canvasOf([card('b'), card('theirs')]))],
  ['whose tab was closed', () => forgetProjectState(villa)],
])('a project %s begins without steps', async (_, happen) => {
  remove('a');
  await switchTo(flat);
  await happen();
  await switchTo(villa);
  await vi.waitFor(() => expect(historyDepth().undo).toBe(0));
});

test('changes that were given up take the steps with them', async () => {
  remove('a');
  await saveCanvasNow();
  // The refused save leaves the canvas dirty, so leaving empties the history. The removal of a was
  // saved before and stays.
  desktop.before = (name) => (name === 'canvas:saveDiff' ? { ok: false, msg: '磁盘空间不足' } : undefined);
  putCard('lost');
  remove('b');
  await openOnCanvas(flat);
  await openOnCanvas(villa);
  expect([shown(), historyDepth().undo]).toEqual(['b c', 0]);
});
