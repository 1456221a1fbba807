/*
 * Checks that deletions and creation captures can be undone and redone without losing nodes, edges
 * or references. Helpers put nodes on the shared canvas, delete them by way of the selection, and
 * photograph the state as plain data, which the tests compare before and after walking the
 * history. Captures that wait are interleaved with the user's own steps, undos and project
 * switches, because the place of a step in the history depends on when its capture began. Node
 * list, graph, history and references outlive a test, so they are reset before each one.
 */
import type Konva from 'konva';
import { beforeEach, expect, test, vi } from 'vitest';
import { connect, graphStore, newGraphStore } from '../../graph/open-graph';
import { createImageNode } from '../../kinds/image/image-node';
import { afterMutation } from '../../stage/after-mutation';
import { clearScene } from '../../stage/clearing';
import { emptyHistory, historyDepth, redo, registerSnapshots, undo } from '../../stage/history/history';
import { placeholderPicture } from '../../stage/media/pictures';
import { canvasNodes, nodeById, nodes } from '../../stage/node-list';
import { nodeReferences, setNodeReferences } from '../../stage/node-references';
import { projectScope } from '../../stage/project-scope';
import { openProject, openTestNodes, toasts } from '../../test-nodes';
import { setSelection } from '../selection/selection';
import { addToCapture, beginCreationCapture, commitCreationCapture } from './creation';
import { deleteSelectionReversible } from './deletion';
import { captureNodeGeometry } from './geometry';

openTestNodes();

beforeEach(() => {
  clearScene();
  newGraphStore();
  emptyHistory();
  // The references are set back and the toasts emptied as well: tests compare both exactly, and
  // what an earlier one left would count.
  setNodeReferences({ anchor: null, rooms: {} });
  document.getElementById('toasts')?.replaceChildren();
});

const put = (id: string, x = 0) => createImageNode({ id, type: 'image', x, y: 0 }, placeholderPicture());
const ids = () => nodes.map(({ id }) => id).join(' ');
const edges = () => [...graphStore().edges.keys()].join(' ');
/**
 * An id without a node on the canvas is dropped silently, so the result can be shorter than the
 * list of names.
 */
const nodesOf = (names: string) => names.split(' ').flatMap((id) => nodeById(id) ?? []);

function putAll(names: string): void {
  for (const id of names.split(' ')) put(id);
  afterMutation();
}

function whenDestroyed(node: Konva.Node, run: () => void): void {
  node.on('destroy', run);
}

function remove(names: string): void {
  setSelection(nodesOf(names), true);
  deleteSelectionReversible();
}

/** All that an undo of everything, or a redo of everything, has to bring back. */
function whole(): unknown {
  // The geometry comes in list order, so a node that returns to a wrong place in the list makes
  // the comparison fail too.
  return [nodes.map(({ sceneNode }) => captureNodeGeometry(sceneNode)), graphStore().serialize(), nodeReferences()];
}

/**
 * Each run is awaited before the next begins, since an undo or redo may have to wait.
 */
async function times(count: number, run: () => Promise<void>): Promise<void> {
  for (let step = 0; step < count; step += 1) await run();
}

test('what is deleted comes back in its place, with its edges in theirs, the style anchor and the rooms’ references', async () => {
  putAll('a b c d');
  connect({ id: 'ab', from: 'a', to: 'b' });
  connect({ id: 'bc', from: 'b', to: 'c' });
  connect({ id: 'ad', from: 'a', to: 'd' });
  setNodeReferences({ anchor: 'b', rooms: { 客厅: { nodeId: 'b' }, 卧室: { nodeId: 'c' } } });
  const beginning = whole();

  // Both edges of b go with it. The anchor becomes null because a plain deletion names nothing to
  // go back to, and only the room that points to c keeps its reference.
  remove('b');
  expect([ids(), edges(), nodeReferences()]).toEqual([
    'a c d',
    'ad',
    { anchor: null, rooms: { 卧室: { nodeId: 'c' } } },
  ]);
  remove('a c');
  const end = whole();
  // The list has to return to a b c d, but the stacking to d b a c: d was never selected, b was
  // selected first, then a and c.
  await times(2, undo);
  expect(whole()).toEqual(beginning);
  // Selected nodes lie before all others, in the order in which they were selected.
  expect(nodes.toSorted((one, other) => one.sceneNode.index - other.sceneNode.index).map(({ id }) => id)).toEqual([
    ...'dbac',
  ]);
  await times(2, redo);
  expect(whole()).toEqual(end);
});

test('a step finds its nodes by id when a restored canvas has made all of them anew', async () => {
  putAll('a b c');
  remove('b');
  clearScene();
  newGraphStore();
  putAll('a b c d');
  // The canvas already has a new b, so putting back adds none, and the old b that the step held is
  // destroyed. The redo then has to take off the new one.
  await undo();
  expect(ids()).toBe('a b c d');
  await redo();
  expect(ids()).toBe('a c d');
  await undo();
  expect(ids()).toBe('a b c d');
  // Being in the list is not enough: a node that is on no layer would have no stage.
  expect(nodesOf('a b c d').every((node) => node.getStage())).toBe(true);
});

test('a node is destroyed once, when no step can bring it back any more', async () => {
  const destroyed = vi.fn();
  const capture = beginCreationCapture();
  putAll('a b');
  for (const node of nodesOf('a b')) whenDestroyed(node, () => destroyed(node.vdId));
  commitCreationCapture(capture);
  remove('a');
  await undo();
  // This deletion replaces the undone one, which gave a back at the undo and so holds nothing that
  // it could destroy.
  remove('a');
  await undo();
  await undo();
  expect([ids(), destroyed.mock.calls]).toEqual(['', []]);
  await times(2, redo);
  expect(ids()).toBe('b');
  // The deletion still holds a off the canvas, so a is destroyed now. Its neighbour b is on the
  // stage and must survive the end of the history.
  emptyHistory();
  expect(destroyed.mock.calls).toEqual([['a']]);
});

test('an operation that does not wait takes all that is new, edges between old nodes included', async () => {
  putAll('a b');
  let capture = beginCreationCapture();
  connect({ id: 'ab', from: 'a', to: 'b' });
  commitCreationCapture(capture, '创建节点连线');
  capture = beginCreationCapture();
  putAll('c');
  connect({ id: 'bc', from: 'b', to: 'c' });
  commitCreationCapture(capture);
  // Nothing is new in this capture, so it makes no step: the depth is 2, not 3.
  commitCreationCapture(beginCreationCapture());
  expect(historyDepth().undo).toBe(2);
  await undo();
  expect([ids(), edges()]).toEqual(['a b', 'ab']);
  await undo();
  expect([ids(), edges()]).toEqual(['a b', '']);
  await times(2, redo);
  expect([ids(), edges()]).toEqual(['a b c', 'ab bc']);
});

test('a copy that names what it was made from still does when an edge from there is undone', async () => {
  putAll('original copy');
  const [copy] = nodesOf('copy');
  // The source is named before the capture begins, so it is no part of the step, and undoing the
  // edge must leave it.
  if (copy) copy.vdSourceId = 'original';
  const capture = beginCreationCapture();
  connect({ from: 'original', to: 'copy' });
  commitCreationCapture(capture);
  await undo();
  expect([edges(), copy?.vdSourceId]).toEqual(['', 'original']);
});

test('while pictures arrive, what the user makes and deletes keeps its own steps', async () => {
  putAll('old');
  const beginning = whole();
  const arriving = beginCreationCapture();
  // After a wait, a capture no longer takes whatever is new, as that may be the user's. Each
  // arriving node is therefore added to it explicitly.
  const arrive = async (id: string) => {
    await Promise.resolve();
    addToCapture(arriving, put(id));
    afterMutation();
  };
  await arrive('p1');
  const note = beginCreationCapture();
  putAll('note');
  commitCreationCapture(note);
  await arrive('p2');
  // From here on p1 belongs to two steps: the deletion, and the import that is not committed yet.
  remove('p1');
  await arrive('p3');
  // Committed last, this step still lies below the note and the deletion, where its capture began.
  // The undos below therefore meet the deletion, then the note, then the import.
  commitCreationCapture(arriving, '导入图片');
  const end = whole();
  expect(ids()).toBe('old note p2 p3');

  // The deletion is the user's last step: it is the first to be taken back.
  await undo();
  expect(ids()).toBe('old p1 note p2 p3');
  await undo();
  expect(ids()).toBe('old p1 p2 p3');
  await undo();
  expect(whole()).toEqual(beginning);
  await times(3, redo);
  expect(whole()).toEqual(end);
});

test('what has been undone while pictures were on their way can still be redone when they are there', async () => {
  putAll('old');
  const beginning = whole();
  const note = beginCreationCapture();
  putAll('note');
  commitCreationCapture(note);
  const arriving = beginCreationCapture();
  // The undo comes after the capture began, so committing the capture must not throw away the note
  // that waits to be redone.
  await undo();
  addToCapture(arriving, put('p1'));
  commitCreationCapture(arriving, '导入图片');
  expect(ids()).toBe('old p1');
  await redo();
  expect(ids()).toBe('old note p1');
  await times(2, undo);
  expect(whole()).toEqual(beginning);

  // This capture begins after both undos. Its commit is a new change like any other and drops what
  // could be redone, which leaves one undo and no redo.
  const next = beginCreationCapture();
  await Promise.resolve();
  addToCapture(next, put('p2'));
  commitCreationCapture(next, '粘贴图片');
  expect(historyDepth()).toEqual({ undo: 1, redo: 0 });
});

test('an undo that had to wait takes nothing back in the project that was opened meanwhile', async () => {
  const late = projectScope();
  let loaded = () => {};
  if (late) late.loaded = new Promise((resolve) => (loaded = resolve));
  // Not awaited: the undo hangs until the first project counts as loaded. By then another project
  // is open, whose only step must stay.
  const waiting = undo();
  openProject('茶室');
  const note = beginCreationCapture();
  putAll('note');
  commitCreationCapture(note);
  loaded();
  await waiting;
  expect([ids(), historyDepth().undo]).toEqual(['note', 1]);
  openProject('别墅');
});

test('a capture ends without a word when another project is open, or when nothing has come', async () => {
  const failed = beginCreationCapture();
  // The node below comes after the wait and is not added to the capture, so the commit finds
  // nothing of its own.
  await Promise.resolve();
  putAll('users own');
  commitCreationCapture(failed, '导入图片');
  const late = beginCreationCapture();
  openProject('公寓');
  putAll('next');
  commitCreationCapture(late);
  expect(historyDepth().undo).toBe(0);
});

test('more than 5,000 nodes are not kept alive for an undo: the whole canvas is written down', async () => {
  const state = { version: 3, rooms: {}, materials: {}, stage: { x: 0, y: 0, scale: 1 }, edges: [], nodes: [] };
  const restoreState = vi.fn(async () => state);
  registerSnapshots({ serialize: () => state, restoreState });
  // One more than the 5000 that are kept alive, so the deletion takes the snapshot branch.
  for (let count = 0; count < 5001; count += 1) put(`n${count}`);
  afterMutation();
  const destroyed = vi.fn();
  // One node stands for all: it has to be destroyed during the deletion itself, not when the
  // history lets go of it.
  for (const node of nodesOf('n0')) whenDestroyed(node, destroyed);
  setSelection(canvasNodes());
  deleteSelectionReversible();
  expect([nodes.length, destroyed.mock.calls.length, toasts()]).toEqual([
    0,
    1,
    ['已删除（超过 5000 个节点，使用快照撤销）'],
  ]);
  await undo();
  expect(restoreState).toHaveBeenCalledWith(state);
});
