import { beforeEach, expect, test, vi } from 'vitest';
import type { CanvasState } from '../../../contract/canvas-state';
import { clonePlain } from '../../../contract/plain';
import { toasts } from '../../../shell/test-desktop';
import { followMutations } from '../after-mutation';
import { nodes } from '../node-list';
import { nodeReferences, setNodeReferences } from '../node-references';
import { currentRoom, setCurrentRoom } from '../state-sections';
import { openTestCanvas, putCard } from '../test-canvas';
import { emptyHistory, pushUndo, pushUndoCommand, redo, registerSnapshots, undo } from './history';
import { captureSpaceState, pushSpaceCommand } from './space-history';

openTestCanvas();

/** A canvas of one number, and what happened to it. */
let canvas = { value: 0 };
const saved = vi.fn();
// Counts runs of the `save` step, which `afterMutation` reaches after an undone or redone command;
// pushing a command does not call it.
followMutations('save', saved);

beforeEach(() => {
  emptyHistory();
  canvas = { value: 0 };
  saved.mockClear();
  document.getElementById('toasts')?.replaceChildren();
});

/** Sets the canvas to a value, as one undoable change. */
function change(value: number, more: { dispose?: () => void; wait?: Promise<unknown> } = {}): void {
  // Read before the assignment, because the undo goes back to the value that this change replaced.
  const before = canvas.value;
  canvas.value = value;
  pushUndoCommand({
    undo: async () => {
      await more.wait;
      canvas.value = before;
    },
    redo: () => {
      canvas.value = value;
    },
    dispose: more.dispose,
  });
}

test('changes are taken back and put back in order, each followed by a save and a message', async () => {
  change(1);
  change(2);
  await undo();
  expect(canvas.value).toBe(1);
  await undo();
  expect(canvas.value).toBe(0);
  await redo();
  expect(canvas.value).toBe(1);
  // Two undos and one redo; the two changes themselves add nothing to the count.
  expect(saved).toHaveBeenCalledTimes(3);
  await redo();
  // The redo before this one has emptied the stack, so this one only tells the user that nothing
  // is left.
  await redo();
  expect(toasts()).toEqual(['已撤销', '已撤销', '已重做', '已重做', '没有可重做的操作']);
});

test('what can no longer be undone or redone lets go of what it held, once', async () => {
  const released: number[] = [];
  const entry = (value: number) => change(value, { dispose: () => released.push(value) });
  // The stack keeps 50 entries, so the 51st push drops the oldest, which is 1.
  for (let value = 1; value <= 51; value += 1) entry(value);
  expect(released).toEqual([1]);
  await undo();
  await undo();
  // The undos have moved 51 and then 50 to the redo stack. This push clears it from the bottom up,
  // hence 51 before 50.
  entry(100);
  expect(released).toEqual([1, 51, 50]);
  emptyHistory();
  // The 3 released so far and the 49 still on the undo stack: 2 to 49, and 100.
  expect(released).toHaveLength(52);
  expect(new Set(released).size).toBe(52);
  await undo();
  expect(toasts().at(-1)).toBe('没有可撤销的操作');
});

test('pressed again and again while an undo still waits, each undo has its turn', async () => {
  let arrive = () => {};
  const wait = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  change(1);
  change(2);
  change(3, { wait });
  // Taken in turn they lead from 3 to 2, then to 1, and the redo back to 2.
  const pressed = [undo(), undo(), redo()];
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(canvas.value).toBe(3);
  arrive();
  await Promise.all(pressed);
  expect(canvas.value).toBe(2);
});

test('an undo that ends after another project was opened, or after a new change, leaves nothing behind', async () => {
  // Emptying puts a new stacks object in place, which the running undo takes for another project.
  // A new change keeps the object but raises `pushes`. Either way the entry has left the undo
  // stack and is disposed of instead of being added to redo.
  for (const meanwhile of [emptyHistory, () => change(9)]) {
    let arrive = () => {};
    const wait = new Promise<void>((resolve) => {
      arrive = resolve;
    });
    const dispose = vi.fn();
    change(1, { wait, dispose });
    const [running, waiting] = [undo(), undo()];
    // Lets the first undo take its entry off the stack and reach its wait; without the pause,
    // `meanwhile` would still find the entry there.
    await new Promise((resolve) => setTimeout(resolve));
    meanwhile();
    arrive();
    await Promise.all([running, waiting]);
    expect(dispose).toHaveBeenCalledTimes(1);
    // After the new change, the waiting undo has taken 9 back and this puts it back. After the
    // emptying there is nothing to redo.
    await redo();
    emptyHistory();
  }
});

test('a failed undo reaches the caller, is gone, and blocks no later one', async () => {
  change(1);
  pushUndoCommand({
    undo: () => {
      throw new Error('文件已丢失');
    },
    redo: () => {},
  });
  // The entry is popped before it runs and the failure is rethrown before any message. The queue
  // continues from a caught promise, so the next undo still reaches `change(1)`.
  await expect(undo()).rejects.toThrow('文件已丢失');
  expect(toasts()).toEqual([]);
  await undo();
  expect(canvas.value).toBe(0);
});

test('a snapshot is a copy of its own; undoing it can be redone, and tried again when it fails', async () => {
  const state = (note: string): CanvasState => ({
    version: 3,
    rooms: { note },
    materials: {},
    stage: { x: 0, y: 0, scale: 1 },
    edges: [],
    nodes: [],
  });
  let live = state('before');
  const restoreState = vi.fn(async (restored: CanvasState) => {
    const earlier = clonePlain(live);
    live = restored;
    // The canvas that gave way becomes the entry on the opposite stack: after the undo, redo holds
    // 'after'.
    return earlier;
  });
  registerSnapshots({ serialize: () => live, restoreState });
  pushUndo();
  // Changes `live` in place: had `pushUndo` not copied it, the snapshot would now read 'after' as
  // well.
  live.rooms.note = 'after';
  // A snapshot leaves its stack only once its restore has succeeded, so the undo that follows
  // finds the same entry again.
  restoreState.mockRejectedValueOnce(new Error('无法恢复'));
  await expect(undo()).rejects.toThrow('无法恢复');
  await undo();
  expect(live.rooms.note).toBe('before');
  await redo();
  expect(live.rooms.note).toBe('after');
  await undo();
  expect(live.rooms.note).toBe('before');
});

test('undoing an assignment of rooms gives every node its room back, and the rooms what they go by', async () => {
  const [one, other] = [putCard('a'), putCard('b')];
  other.vdRoom = '卧室';
  const references = { anchor: 'a', rooms: { 卧室: { nodeId: 'b' } } };
  setNodeReferences(references);
  // Captured first, since all that changes from here to the push is what the undo must take back.
  const before = captureSpaceState();
  for (const { sceneNode } of nodes) sceneNode.vdRoom = '客厅';
  setNodeReferences({ anchor: 'a', rooms: { 客厅: { nodeId: 'b' } } });
  setCurrentRoom('客厅');
  pushSpaceCommand(before);
  await undo();
  expect([one.vdRoom, other.vdRoom, currentRoom(), nodeReferences()]).toEqual(['', '卧室', '', references]);
  await redo();
  expect([one.vdRoom, other.vdRoom, currentRoom()]).toEqual(['客厅', '客厅', '客厅']);
});
