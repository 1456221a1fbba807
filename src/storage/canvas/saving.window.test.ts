/*
 * Changes cards on an open canvas, lets saveCanvasNow or the save timer run, and compares the test
 * desktop's disk with the requests, the unsaved flag and the messages shown. Each test starts from
 * the same two stored cards, freshly opened. Through the desktop's hooks a test holds a request
 * back, makes it fail or answers it, and so can act while a save is under way.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { renameNode } from '../../canvas/kinds/image/rename';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { nodes } from '../../canvas/stage/node-list';
import { toasts } from '../../shell/test-desktop';
import { openOnCanvas } from './loading';
import { forgetProjectState } from './project-cache';
import { isCanvasDirty } from './save-status';
import { saveCanvasNow } from './saving';
import { canvasOf, card, gate, openTestStorage, projectOf, putCard, removeCard } from './test-storage';

const desktop = openTestStorage();
const project = projectOf('样板间');

const stored = () => desktop.disk.get(project.path)?.nodes.map(({ id, x }) => `${id}:${x}`);
const saves = () => desktop.asked.filter((name) => name.startsWith('canvas:save'));

function move(id: string, x: number): void {
  nodes.find((entry) => entry.id === id)?.sceneNode.x(x);
  afterMutation();
}

beforeEach(async () => {
  desktop.before = () => {};
  desktop.after = () => {};
  desktop.disk.set(project.path, canvasOf([card('a'), card('b')]));
  // Earlier saves have left a remembered state, which must not outlive the new disk content.
  forgetProjectState(project);
  await openOnCanvas(project);
  desktop.asked.length = 0;
  document.getElementById('toasts')?.replaceChildren();
});

test('changes in quick succession are one save, and a change taken back is none', async () => {
  vi.useFakeTimers();
  move('a', 5);
  vi.advanceTimersByTime(700);
  move('a', 6);
  // The second change has moved the save from 800 to 1500 ms: nothing is due at 1400, one save is
  // by 1600.
  vi.advanceTimersByTime(700);
  expect(saves()).toEqual([]);
  vi.advanceTimersByTime(200);
  vi.useRealTimers();
  await vi.waitFor(() => expect(isCanvasDirty()).toBe(false));
  expect(saves()).toEqual(['canvas:saveDiff']);
  expect(stored()).toEqual(['a:6', 'b:0']);

  move('a', 7);
  // Back at 6, the card equals its saved record: buildSaveDiff finds nothing, no request goes out,
  // and the flag still falls.
  move('a', 6);
  expect(isCanvasDirty()).toBe(true);
  await saveCanvasNow();
  expect(saves()).toHaveLength(1);
  expect(isCanvasDirty()).toBe(false);
});

test('of many changes one after the other, as in a long import, none waits longer than some seconds', async () => {
  vi.useFakeTimers();
  // Changes every 300 ms keep pushing the 800 ms delay on, but not past 4000 ms after the first
  // one waiting. Saves fall due at 4000, 8200 and 12400 ms, within the loop's 13800; the last
  // carries 42 photos and the two first cards.
  for (let count = 1; count <= 46; count += 1) {
    putCard(`photo ${count}`);
    afterMutation();
    await vi.advanceTimersByTimeAsync(300);
  }
  vi.useRealTimers();
  expect(saves().length).toBeGreaterThanOrEqual(3);
  expect(desktop.disk.get(project.path)?.nodes.length).toBeGreaterThan(30);
});

test('a node deleted and brought back while its deletion is being written stays on the disk', async () => {
  const writing = gate();
  desktop.before = (name) => (name === 'canvas:saveDiff' ? writing.wait : undefined);
  removeCard('b');
  afterMutation();
  const deletion = saveCanvasNow();
  await vi.waitFor(() => expect(saves()).toHaveLength(1));
  putCard('b');
  afterMutation();
  // This save waits its turn and compares with a snapshot that no longer has b, so it writes b
  // again. Against the snapshot from before the deletion, b would look unchanged and stay deleted.
  const undone = saveCanvasNow();
  writing.open();
  expect(await Promise.all([deletion, undone])).toEqual([true, true]);
  expect(stored()).toEqual(['a:0', 'b:0']);
  expect(isCanvasDirty()).toBe(false);
});

test('a change made while a save runs stays unsaved until the next one has carried it', async () => {
  const writing = gate();
  desktop.before = (name) => (name === 'canvas:saveDiff' ? writing.wait : undefined);
  move('a', 1);
  const first = saveCanvasNow();
  await vi.waitFor(() => expect(saves()).toHaveLength(1));
  // Raises the revision past the one the running save has noted, so settle leaves the flag up.
  move('a', 2);
  writing.open();
  await first;
  expect(stored()).toEqual(['a:1', 'b:0']);
  expect(isCanvasDirty()).toBe(true);
  await saveCanvasNow({ toast: true });
  expect(stored()).toEqual(['a:2', 'b:0']);
  expect(isCanvasDirty()).toBe(false);
  expect(toasts()).toEqual(['已保存']);
});

test('a save that ends when another project is open leaves that one’s deletions to its own saves', async () => {
  const villa = projectOf('别墅');
  desktop.disk.set(villa.path, canvasOf([card('c'), card('d')]));
  const writing = gate();
  desktop.before = (name, path) => (name === 'canvas:saveDiff' && path === project.path ? writing.wait : undefined);
  move('a', 1);
  const late = saveCanvasNow();
  await vi.waitFor(() => expect(saves()).toHaveLength(1));
  await openOnCanvas(villa);
  writing.open();
  await late;
  // The late save must not have replaced the snapshot: against one of a and b, the difference
  // would delete those two and never mention d.
  removeCard('d');
  afterMutation();
  expect(await saveCanvasNow()).toBe(true);
  expect(desktop.disk.get(villa.path)?.nodes.map(({ id }) => id)).toEqual(['c']);
  expect(stored()).toEqual(['a:1', 'b:0']);
});

test('a save asked for while another writes everything is told as saved, not as needless', async () => {
  move('a', 1);
  const running = saveCanvasNow();
  // The project is busy here, so the outcome “unchanged” is told as saved: the running save has
  // carried the change.
  await saveCanvasNow({ toast: true });
  await running;
  expect(toasts()).toEqual(['已保存']);
  await saveCanvasNow({ toast: true });
  expect(toasts()).toEqual(['已保存', '没有需要保存的更改']);
});

test('after a failed save the next change carries everything, also what the lost answer had written', async () => {
  // Failing before, nothing has been written; failing after, the disk has it and only the answer
  // is lost.
  for (const moment of ['before', 'after'] as const) {
    putCard('c');
    desktop[moment] = (name) => {
      if (name === 'canvas:saveDiff') throw new Error('磁盘已满');
    };
    move('a', 3);
    expect(await saveCanvasNow()).toBe(false);
    expect(isCanvasDirty()).toBe(true);
    expect(document.getElementById('st-save')?.textContent).toBe('保存失败');
    expect(toasts()).toContain('保存失败：磁盘已满');

    desktop[moment] = () => {};
    removeCard('c');
    // The canvas is again as it was before the failed save, and against that snapshot nothing
    // would differ. doubtSnapshot has marked a and c as unknown, so a is sent again and c deleted.
    move('a', 0);
    expect(await saveCanvasNow()).toBe(true);
    expect(stored()).toEqual(['a:0', 'b:0']);
    expect(isCanvasDirty()).toBe(false);
  }
});

test('what is being written on a node is on the disk before it is saved there, and goes when it is given up', async () => {
  const [node] = nodes;
  if (!node) throw new Error('there are no cards');
  const label = () => desktop.disk.get(project.path)?.nodes[0]?.label;
  renameNode(node.sceneNode);
  const field = document.querySelector<HTMLInputElement>('.note-edit input');
  if (field) field.value = '客厅';
  field?.dispatchEvent(new Event('input', { bubbles: true }));
  expect(isCanvasDirty()).toBe(true);
  await saveCanvasNow();
  expect(label()).toBe('客厅');
  // The draft is gone but the disk still has it, so giving up is a change to save too.
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(isCanvasDirty()).toBe(true);
  await saveCanvasNow();
  expect(label()).toBeUndefined();
});

test('a failed save is tried again by itself, without a further word while the disk is away', async () => {
  let isAway = true;
  desktop.before = (name) => {
    if (isAway && name === 'canvas:saveDiff') throw new Error('磁盘已断开');
  };
  move('a', 8);
  vi.useFakeTimers();
  expect(await saveCanvasNow()).toBe(false);
  // The retry due at 15 s fails without a message because of isRetry, and sets the next for 30 s,
  // within the second advance.
  await vi.advanceTimersByTimeAsync(20_000);
  expect([saves().length, toasts()]).toEqual([2, ['保存失败：磁盘已断开']]);
  isAway = false;
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  expect([stored(), isCanvasDirty()]).toEqual([['a:8', 'b:0'], false]);
});

test('a save that had to replace what another computer has written says so', async () => {
  // What the hook returns is the answer; `replaced` brings its message though no toast was asked
  // for.
  desktop.before = (name) =>
    name === 'canvas:saveDiff' ? { ok: true, mode: 'diff', bytes: 1, replaced: true } : undefined;
  move('a', 4);
  expect(await saveCanvasNow()).toBe(true);
  expect(toasts()).toEqual([expect.stringContaining('曾在别处更改')]);
});

test('the whole state follows where the main process has nothing to add a difference to', async () => {
  desktop.disk.delete(project.path);
  move('a', 4);
  // The hook leaves canvas:saveDiff to the desktop, whose refusal makes sendDiff return null, and
  // answers just the whole state.
  desktop.before = (name, path) => {
    if (name === 'canvas:save') desktop.disk.set(path, canvasOf([card('a', 4), card('b')]));
    return name === 'canvas:save' ? { ok: true, mode: 'full', bytes: 1 } : undefined;
  };
  expect(await saveCanvasNow()).toBe(true);
  expect(saves()).toEqual(['canvas:saveDiff', 'canvas:save']);
  expect(document.getElementById('st-save')?.title).toContain('完整保存');
});
