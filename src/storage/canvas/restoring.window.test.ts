/*
 * Checks what replacing the whole canvas does to nodes, undo steps and saved files when it fails,
 * has to wait behind a save, or meets steps recorded earlier. Each test starts from the same
 * stored canvas, opened afresh. A slow disk is played by the `before` hook, which keeps a save
 * waiting until its gate opens; an undo of the whole canvas then queues behind that save.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { historyDepth, pushUndo, redo, undo } from '../../canvas/stage/history/history';
import { canvasNodes, nodeById, nodes } from '../../canvas/stage/node-list';
import { changeSelection, selection } from '../../canvas/stage/selection';
import { registerSection } from '../../canvas/stage/state-sections';
import { setView } from '../../canvas/stage/view/view';
import type { CanvasState, EdgeRecord } from '../../contract/canvas-state';
import { serialize } from './canvas-state';
import { openOnCanvas } from './loading';
import { forgetProjectState } from './project-cache';
import { restoreState } from './restoring';
import { saveCanvasNow } from './saving';
import { canvasOf, card, gate, openTestStorage, projectOf, putCard, removeCard } from './test-storage';

const desktop = openTestStorage();
const villa = projectOf('别墅');
const link = (id: string, from: string, to: string): EdgeRecord => ({ id, from, to, port: 'source', role: 'flow' });

/** Materials that this section refuses end whatever reads them. */
let materials: CanvasState['materials'] = {};
registerSection({
  key: 'materials',
  // A state without this section reads as an empty one. The throw comes while a scene is being
  // built, when `rebuildCanvas` has already set the earlier canvas aside and must put it back.
  read(value = {}) {
    if (value.broken) throw new Error('材质无法读取');
    materials = value;
  },
  write: () => materials,
  reset: () => {
    materials = {};
  },
});

/**
 * `future` is of a type that gets no node here: it is missing from `nodes`, yet a save must keep
 * its record in its place.
 */
const start: CanvasState = {
  ...canvasOf(
    [card('a', 1), { id: 'future', type: 'hologram' }, card('b', 2), card('c', 3)],
    [link('e1', 'a', 'b'), link('e2', 'b', 'c'), link('e3', 'a', 'future')],
  ),
  anchor: 'a',
  materials: { 客厅: { floor: '#aaa' } },
};

beforeEach(async () => {
  desktop.before = () => {};
  desktop.disk.set(villa.path, structuredClone(start));
  // This has to come before the opening: a remembered state would be shown instead of the one just
  // put on the disk, and old undo steps would remain.
  forgetProjectState(villa);
  await openOnCanvas(villa);
});

test('a restore that fails leaves the canvas as it was, and what was undone can be done again', async () => {
  deleteNodes(new Set(['b']));
  await undo();
  setView({ x: 30, y: 40, scale: 0.5 });
  const before = serialize();
  const live = canvasNodes();
  const broken = { ...canvasOf([card('x'), card('a', 9)]), materials: { broken: true } };
  await expect(restoreState(broken)).rejects.toThrow('材质无法读取');
  expect(serialize()).toEqual(before);
  expect(canvasNodes()).toEqual(live);
  // Equal lists are not enough: the nodes that were set aside must hang on the stage again.
  expect(live.every((node) => node.getStage())).toBe(true);

  await redo();
  expect(nodes.map(({ id }) => id)).toEqual(['a', 'c']);
  await saveCanvasNow();
  expect(desktop.disk.get(villa.path)?.nodes.map(({ id }) => id)).toEqual(['a', 'future', 'c']);
});

test('a record that cannot be rebuilt is logged, left out and kept; everything else is there', async () => {
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const broken = { id: 'broken', type: 'image', x: 'left' } as never;
  const state = { ...canvasOf([card('a', 9), broken, card('d')], [link('e9', 'a', 'd')]), currentRoom: '客厅' };
  changeSelection(canvasNodes());
  await restoreState({ ...state, rooms: { 客厅: { nodeId: 'd' } } });
  expect(log).toHaveBeenCalledWith(expect.stringContaining('broken'), expect.anything());
  expect(nodes.map(({ id }) => id)).toEqual(['a', 'd']);
  // The room that is worked in brings its reference as the anchor.
  expect(serialize()).toEqual({ ...state, rooms: { 客厅: { nodeId: 'd' } }, anchor: 'd' });
  // The selected nodes have given way, and the selection must not hold on to them.
  expect(selection()).toEqual([]);
  log.mockRestore();
});

test('what is done while an undo waits for a slow disk comes back with the redo', async () => {
  pushUndo();
  removeCard('a');
  afterMutation();
  const writing = gate();
  desktop.before = (name) => (name === 'canvas:saveDiff' ? writing.wait : undefined);
  const saving = saveCanvasNow();
  const undone = undo();
  // Lets the save and the undo get under way, so that the changes below fall into the wait.
  await new Promise((resolve) => setTimeout(resolve));
  putCard('d');
  deleteNodes(new Set(['c']));
  afterMutation();
  writing.open();
  await Promise.all([saving, undone]);
  // The undo goes back to `pushUndo`: `a`, `b`, `c`. What the redo will bring is read only when
  // the undo gets its turn: `a` and `c` are gone by then and `d` is there, which leaves `b` and
  // `d`.
  expect(nodes.map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  // Its own step would take back now, or do again, what is not there.
  expect(historyDepth()).toEqual({ undo: 0, redo: 1 });
  await redo();
  expect(nodes.map(({ id }) => id)).toEqual(['b', 'd']);
});

test('an undo that waits for a drive which does not answer holds up no other project', async () => {
  pushUndo();
  removeCard('a');
  afterMutation();
  const writing = gate();
  desktop.before = (name, path) => (name === 'canvas:saveDiff' && path === villa.path ? writing.wait : undefined);
  const saving = saveCanvasNow();
  const waiting = undo();
  const flat = projectOf('公寓');
  desktop.disk.set(flat.path, canvasOf([card('f')]));
  await openOnCanvas(flat);
  deleteNodes(new Set(['f']));
  await undo();
  expect(nodes.map(({ id }) => id)).toEqual(['f']);
  // Only now does the undo get its turn. Its project has left the canvas, so it must not touch the
  // nodes of the other one.
  writing.open();
  await Promise.all([saving, waiting]);
  expect(nodes.map(({ id }) => id)).toEqual(['f']);
});

test('undo steps from before a restore find their nodes again', async () => {
  const state = serialize();
  deleteNodes(new Set(['a', 'b']));
  afterMutation();
  // The deletion stays in the history, but `a` and `b` are other nodes now, under the same ids.
  await restoreState(state);
  const restored = nodeById('b');
  // The deletion is taken back already; done again, it is of the nodes that are there now.
  await undo();
  expect(serialize()).toEqual(state);
  expect(nodeById('b')).toBe(restored);
  await redo();
  expect(nodes.map(({ id }) => id)).toEqual(['c']);
  await undo();
  expect(serialize()).toEqual(state);
});
