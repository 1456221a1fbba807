/*
 * Runs projects through opening, saving, leaving and coming back, and compares the nodes on the
 * canvas with those on a test disk. A request passes through desktop.before, which can delay it,
 * answer in its place or fail it, and is noted in desktop.asked. Gates fix the order in which a
 * slow answer meets what the user does meanwhile. The later tests change the files behind an open
 * project's back and check what is merged, what waits and what the user is told.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { connect, disconnect, graphStore } from '../../canvas/graph/open-graph';
import { renameNode } from '../../canvas/kinds/image/rename';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { arriving } from '../../canvas/stage/arrivals';
import { pushUndo, undo } from '../../canvas/stage/history/history';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { nodeById, nodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import type { CanvasState, EdgeRecord, NodeRecord } from '../../contract/canvas-state';
import { toasts } from '../../shell/test-desktop';
import { flushProjectStateForSwitch } from '../projects/letting-go';
import { serialize } from './canvas-state';
import { openOnCanvas, prefetchProjectState } from './loading';
import { forgetProjectState } from './project-cache';
import { isCanvasDirty } from './save-status';
import { saveCanvasNow } from './saving';
import { canvasOf, card, gate, openTestStorage, projectOf, putCard, removeCard } from './test-storage';
import { isBusy } from './turns';

const desktop = openTestStorage();
const [villa, flat] = [projectOf('别墅'), projectOf('公寓')];

const shown = () => nodes.map(({ id }) => id);
const storedIds = (path = villa.path) => desktop.disk.get(path)?.nodes.map(({ id }) => id);
/**
 * Finds the hint only while it is visible, so null means that no failure is shown.
 */
const failedHint = () => document.querySelector('#canvas-failed:not(.hidden)');

beforeEach(() => {
  desktop.before = () => {};
  desktop.after = () => {};
  desktop.disk.set(villa.path, canvasOf([card('v1'), card('v2')]));
  desktop.disk.set(flat.path, canvasOf([card('f1')]));
  // Canvas states are remembered beyond the end of a test. Forgetting both makes the first opening
  // read the files set just above, unless the test itself has remembered something before.
  for (const project of [villa, flat]) forgetProjectState(project);
  // Emptied last, because several tests compare the whole list of requests, or its last entry,
  // with what they expect.
  desktop.asked.length = 0;
  document.getElementById('toasts')?.replaceChildren();
});

test('a save during a slow load writes nothing over the project', async () => {
  const reading = gate();
  desktop.before = (name) => (name === 'canvas:load' ? reading.wait : undefined);
  const loading = openOnCanvas(villa);
  // Opening runs without a pause until it awaits scope.loaded, so the promise of this very load
  // can already be taken here.
  const whenLoaded = projectScope()?.loaded.then(shown);
  const saving = saveCanvasNow();
  // The canvas was cleared when opening began, so this card is not swept away by the load. It was
  // there before v1 and v2 were built and therefore stands first.
  putCard('dropped');
  afterMutation();
  reading.open();
  await loading;
  expect(await whenLoaded).toEqual(['dropped', 'v1', 'v2']);
  await saving;
  await saveCanvasNow();
  expect(storedIds()).toEqual(['dropped', 'v1', 'v2']);
});

test('a project that cannot be read stays unsaved, says why, and loads when asked again', async () => {
  desktop.before = (name) =>
    name === 'canvas:load' ? { ok: false, state: null, source: 'error', msg: '项目文件夹不存在' } : undefined;
  await openOnCanvas(villa);
  expect(failedHint()?.textContent).toContain('项目文件夹不存在');
  afterMutation();
  // After a failed load no project is open, so there is nothing a save could belong to: it answers
  // false and sends no request. Switching to another project must still be possible, which is why
  // the flush answers true.
  expect(await saveCanvasNow()).toBe(false);
  expect(desktop.asked).not.toContain('canvas:saveDiff');
  expect(await flushProjectStateForSwitch()).toBe(true);

  desktop.before = () => {};
  // It may lie elsewhere by now.
  failedHint()?.querySelector<HTMLElement>('button[title*="移动过"]')?.click();
  expect(desktop.asked).toContain('project:open');
  failedHint()?.querySelector('button')?.click();
  await vi.waitFor(() => expect(shown()).toEqual(['v1', 'v2']));
  expect(failedHint()).toBeNull();
  expect(storedIds()).toEqual(['v1', 'v2']);
});

// The load is left behind at two different points: first while the files are being read, then
// while a node is being built. Both times villa's work ends after flat is on the canvas, and
// nothing of it may show there or be saved into flat's files.
test('nodes of a project that answers late never reach the next one', async () => {
  const [reading, building] = [gate(), gate()];
  registerNodeKind({
    type: 'slow',
    async build({ id }) {
      await building.wait;
      return putCard(id);
    },
    write: (node) => ({ id: node.vdId, type: 'slow' }),
  });
  desktop.disk.set(villa.path, canvasOf([{ id: 'late', type: 'slow' }, card('v2')]));
  desktop.before = (_, path) => (path === villa.path ? reading.wait : undefined);
  const first = openOnCanvas(villa);
  await openOnCanvas(flat);
  reading.open();
  await first;
  expect(shown()).toEqual(['f1']);

  const again = openOnCanvas(villa);
  await vi.waitFor(() => expect(projectScope()?.project).toBe(villa));
  // Gives the second load time to get as far as building the slow node, so that it is left in the
  // middle of the scene and not before it.
  await new Promise((resolve) => setTimeout(resolve, 20));
  await openOnCanvas(flat);
  // Opening answers false although nothing failed, because villa no longer stands on the canvas.
  // It does not wait for the building, which is still held by its gate.
  expect(await again).toBe(false);
  building.open();
  // Only when villa's turn has ended has the late node had its chance to land; looking at the
  // canvas sooner would prove nothing.
  await vi.waitFor(() => expect(isBusy(villa.path)).toBe(false));
  expect(shown()).toEqual(['f1']);
  await saveCanvasNow();
  expect(storedIds(flat.path)).toEqual(['f1']);
});

test('a canvas counts as built once the window has gone on after it, or has left it, and never for the next project', async () => {
  await openOnCanvas(flat);
  const told = vi.spyOn(window.desktop, 'tell');
  const news = () =>
    told.mock.calls.flatMap(([name, told]) => {
      const { path, isOver } = told as { path: string; isOver: boolean };
      return name === 'canvas:building' ? `${path === villa.path ? 'villa' : 'flat'} ${isOver ? 'over' : 'begun'}` : [];
    });
  await openOnCanvas(villa);
  await openOnCanvas(flat);
  // Flat was opened before the spy, so its first news is that it was left. Each opening then tells
  // of its beginning twice, before the scene is built and again after it, since drawing has a time
  // of its own. Villa is over when it is left; its timer for the drawing stays silent after that.
  const begun = ['flat over', 'villa begun', 'villa begun', 'villa over', 'flat begun', 'flat begun'];
  expect(news()).toEqual(begun);
  // Flat stays open, so its end comes from the timer, a second after it was built. The 5000
  // milliseconds leave room for that.
  await vi.waitFor(() => expect(news()).toEqual([...begun, 'flat over']), 5000);
  told.mockRestore();
});

test('an edge that fits beside no other, or has no ends, keeps nobody from a project, and takes no place of a new one', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const edge = (id: string, from: string, to: string): EdgeRecord => ({ id, from, to, port: 'source', role: 'flow' });
  const endless = { id: 'endless' } as EdgeRecord;
  // The two edges close a circle, so the graph does not take both. The refused one runs between
  // visible nodes and is kept as a misfit, without a place among the loaded edges.
  const circle = [edge('there', 'v1', 'v2'), edge('back', 'v2', 'v1')];
  desktop.disk.set(villa.path, canvasOf([card('v1'), card('v2')], [endless, ...circle]));
  await openOnCanvas(villa);
  disconnect(() => true);
  // Neither the new edge nor the misfit has a place from loading, so merging puts the live one
  // first. Were the misfit written ahead of it, the next load would take that one and refuse what
  // the user drew.
  const drawn = connect({ from: 'v1', to: 'v2' });
  afterMutation();
  await saveCanvasNow();
  await openOnCanvas(flat);
  // Makes the last opening read the edges from the disk, in the order in which the save wrote
  // them.
  forgetProjectState(villa);
  await openOnCanvas(villa);
  expect(graphStore().serialize()).toEqual([drawn]);
  vi.restoreAllMocks();
});

test('what the rooms go by is read with the project, and a save leaves it there', async () => {
  const references = { anchor: 'v1', rooms: { 客厅: { nodeId: 'v1', time: 1 } } };
  desktop.disk.set(villa.path, { ...canvasOf([card('v1')]), ...references });
  await openOnCanvas(villa);
  expect(serialize()).toMatchObject(references);
  putCard('v2');
  afterMutation();
  await saveCanvasNow();
  // Extra fields in the saved state would be accepted here, but the nodes must be exactly these
  // two, since toMatchObject compares the length of arrays.
  expect(desktop.disk.get(villa.path)).toMatchObject({ ...references, nodes: [{ id: 'v1' }, { id: 'v2' }] });
});

test('what this version cannot show keeps its place and its connections through every kind of save', async () => {
  // One record has a type that no kind is registered for, the other a known type with a word where
  // a number belongs. Both are kept beside the canvas, and since each edge has one of them as an
  // end, the graph stays empty.
  const future: NodeRecord = { id: 'future', type: 'hologram', depth: { z: 1, layers: ['a', null] }, x: 3 };
  const broken = { id: 'broken', type: 'image', x: 'left' } as unknown as NodeRecord;
  const edge = (id: string, from: string, to: string): EdgeRecord => ({ id, from, to, port: 'beam', role: 'flow' });
  const state: CanvasState = {
    ...canvasOf([card('v1'), future, card('v2'), broken], [edge('e1', 'v1', 'future'), edge('e2', 'broken', 'v2')]),
    materials: { 客厅: { floor: { color: '#aaa' } } },
  };
  desktop.disk.set(villa.path, structuredClone(state));
  await openOnCanvas(villa);
  expect(shown()).toEqual(['v1', 'v2']);
  expect(graphStore().edges.size).toBe(0);
  // Comparing the text also checks the order of records and of their fields, which toEqual would
  // let pass for fields. Writing twice shows that serializing uses up nothing of what is kept.
  expect(JSON.stringify(serialize())).toBe(JSON.stringify(state));
  expect(JSON.stringify(serialize())).toBe(JSON.stringify(serialize()));

  pushUndo();
  removeCard('v1');
  putCard('new');
  afterMutation();
  await saveCanvasNow({ full: true });
  // The loaded places are v1 0, future 1, v2 2 and broken 3. With v1 gone, future still goes
  // before v2 and broken after it, while the new card has no place and comes last. Edge e1 is left
  // out as long as its node v1 is deleted.
  expect(desktop.disk.get(villa.path)).toMatchObject({
    nodes: [future, card('v2'), broken, card('new')],
    edges: [edge('e2', 'broken', 'v2')],
    materials: state.materials,
  });
  await undo();
  await saveCanvasNow();
  const saved = desktop.disk.get(villa.path);
  // Undo has to bring back v1 and with it the resting edge e1. Sets are compared because only the
  // content counts here, not the order.
  expect(new Set(saved?.nodes)).toEqual(new Set(state.nodes));
  expect(new Set(saved?.edges)).toEqual(new Set(state.edges));
});

test('what a later version has noted of an edge stays with it, also through an undo', async () => {
  // The field color is unknown to this version. It is held by the id of the edge, apart from the
  // graph, so it outlasts the disconnecting and is joined to the edge again when the undo brings
  // that back.
  const drawn = { id: 'e', from: 'v1', to: 'v2', port: 'source', role: 'flow', color: { of: 'a later version' } };
  desktop.disk.set(villa.path, canvasOf([card('v1'), card('v2')], [drawn]));
  await openOnCanvas(villa);
  expect(graphStore().edges.size).toBe(1);
  pushUndo();
  disconnect(() => true);
  afterMutation();
  await saveCanvasNow({ full: true });
  expect(desktop.disk.get(villa.path)?.edges).toEqual([]);
  await undo();
  await saveCanvasNow();
  expect(desktop.disk.get(villa.path)?.edges).toEqual([drawn]);
});

test('entries that are no records do not stop a load', async () => {
  desktop.disk.set(villa.path, { ...canvasOf([null, 7, card('v1')] as never, ['?'] as never) });
  await openOnCanvas(villa);
  expect(shown()).toEqual(['v1']);
  // Unlike records of an unknown kind, these entries are not written back: null, 7 and the bare
  // string have no id by which they could be kept in place.
  expect(serialize().nodes).toEqual([card('v1')]);
});

test.each([
  [{ source: 'backup' }, '主存档异常，已从自动备份恢复'],
  [{ source: 'temp' }, '检测到未完成的存档写入，已恢复临时存档'],
  [{ source: 'primary', journalWarning: 'trailing' }, '增量存档尾部记录异常，已跳过损坏部分'],
])('a repaired canvas is told, also when it was read ahead, until it has been saved: %o', async (found, message) => {
  desktop.before = (name, path) =>
    name === 'canvas:load' && path === villa.path
      ? { ok: true, state: desktop.disk.get(path), journalOps: 0, journalWarning: '', ...found }
      : undefined;
  expect(await prefetchProjectState(villa)).toBe(true);
  await openOnCanvas(villa);
  await openOnCanvas(flat);
  await openOnCanvas(villa);
  // The first message comes from the state that was read ahead, the second from the same state
  // still in memory on coming back. After the save, a third opening adds none, so the count stays
  // at two.
  expect(toasts()).toEqual([message, message]);
  putCard('v3');
  await saveCanvasNow();
  await openOnCanvas(flat);
  await openOnCanvas(villa);
  expect(toasts()).toHaveLength(2);
});

test('a project from memory is there without waiting or reading, and tells when its folder has gone', async () => {
  await openOnCanvas(villa);
  putCard('v3');
  expect(await flushProjectStateForSwitch()).toBe(true);
  await openOnCanvas(flat);
  desktop.asked.length = 0;
  await openOnCanvas(villa);
  await openOnCanvas(flat);
  // One request for each opening and no canvas:load: the nodes come from memory, and only a check
  // of the files follows, for which opening does not wait.
  expect(desktop.asked).toEqual(['canvas:isCurrent', 'canvas:isCurrent']);
  const reading = gate();
  desktop.before = async (name) => {
    if (name !== 'canvas:isCurrent') return;
    await reading.wait;
    throw new Error('项目文件夹不存在');
  };
  await openOnCanvas(villa);
  expect(shown()).toEqual(['v1', 'v2', 'v3']);
  reading.open();
  await vi.waitFor(() => expect(toasts()).toEqual(['项目文件夹不存在']));
});

test('a project from memory that another computer has changed meanwhile is shown with both changes', async () => {
  await openOnCanvas(villa);
  await openOnCanvas(flat);
  desktop.disk.set(villa.path, canvasOf([card('v2', 7), card('theirs')]));
  await openOnCanvas(villa);
  // The disk already holds other nodes, yet the remembered ones appear first. The card added next
  // is a change made on the old state, which the check then has to carry over into the new one.
  expect(shown()).toEqual(['v1', 'v2']);
  putCard('mine');
  afterMutation();
  // v1 is gone because the other side no longer has it, v2 stands at its new x of 7, and the card
  // added here follows after theirs.
  await vi.waitFor(() => expect(shown()).toEqual(['v2', 'theirs', 'mine']));
  expect(toasts()).toEqual(['项目已在别处更改，已载入最新内容']);
  expect(desktop.disk.get(villa.path)?.nodes).toEqual([card('v2', 7), card('theirs'), card('mine')]);
});

test('a project from memory stays as it is when its files are damaged meanwhile, and is written whole', async () => {
  await openOnCanvas(villa);
  putCard('v3');
  expect(await flushProjectStateForSwitch()).toBe(true);
  await openOnCanvas(flat);
  desktop.disk.set(villa.path, canvasOf([card('v1')]));
  desktop.before = (name, path) =>
    name === 'canvas:load' && path === villa.path
      ? { ok: true, state: desktop.disk.get(path), source: 'backup', journalOps: 0, journalWarning: '', revision: 0 }
      : undefined;
  await openOnCanvas(villa);
  await vi.waitFor(() => expect(desktop.asked.at(-1)).toBe('canvas:load'));
  // Lets what follows the answer run first; without this pause, an unchanged canvas could simply
  // mean that the answer had not been used yet.
  await new Promise((resolve) => setTimeout(resolve));
  expect([shown(), toasts()]).toEqual([['v1', 'v2', 'v3'], []]);
  expect(await saveCanvasNow()).toBe(true);
  // The disk held v1 alone, and nothing was changed here since opening. That v2 and v3 are there
  // again shows that the save wrote the whole canvas and not just differences.
  expect(storedIds()).toEqual(['v1', 'v2', 'v3']);
});

test('whoever comes back to the window finds what another computer has changed meanwhile', async () => {
  await openOnCanvas(villa);
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(desktop.asked).toContain('canvas:isCurrent'));
  // What is selected comes to the front, and is no change of the user's.
  nodeById('v1')?.x(3);
  desktop.disk.set(villa.path, canvasOf([card('v2', 7), card('theirs')]));
  await vi.waitFor(() => {
    // Sent anew with each try, until a check has met the changed files.
    dispatchEvent(new Event('focus'));
    expect(shown()).toEqual(['v2', 'theirs']);
  });
  expect(toasts()).toEqual(['项目已在别处更改，已载入最新内容']);
});

/**
 * The value 1 for buttons means that the primary button is held down, 0 that none is. Each call
 * gives back a function, so that the table below can begin and end the gesture when it needs to.
 */
const pointer = (type: string, buttons: number) => () => dispatchEvent(new PointerEvent(type, { buttons }));
const rename = () => renameNode(nodeById('v1') ?? putCard('v1'));
/**
 * Setting a value from code fires no input event, so a save that stores the label must have taken
 * it from the open field itself. Without an open panel this does nothing.
 */
const write = (label: string) => {
  const field = document.querySelector<HTMLInputElement>('.note-edit input');
  if (field) field.value = label;
};
const giveUp = () => dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));

// In both cases the newer files have been read but must not reach the canvas until end is called.
// Only writing brings a message, since it can last; a held pointer passes without one. Then v2
// goes, as it did on the other side, and the card added meanwhile is carried over.
test.each<[doing: string, begin: () => unknown, end: () => unknown, told: string[]]>([
  ['holds or draws something', pointer('pointerdown', 1), pointer('pointerup', 0), []],
  ['writes on a node', rename, giveUp, ['项目已在别处更改。写完后再载入最新内容']],
])('what another computer has changed waits while the user %s', async (_doing, begin, end, told) => {
  await openOnCanvas(villa);
  desktop.disk.set(villa.path, canvasOf([card('v1'), card('theirs')]));
  begin();
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(desktop.asked.at(-1)).toBe('canvas:load'));
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect([shown(), toasts()]).toEqual([['v1', 'v2'], told]);
  putCard('mine');
  afterMutation();
  end();
  await vi.waitFor(() => expect(shown()).toEqual(['v1', 'theirs', 'mine']));
});

test('of a node that both computers have changed, the files keep what each has done', async () => {
  await openOnCanvas(villa);
  rename();
  desktop.disk.set(villa.path, canvasOf([card('v1', 7), card('v2')]));
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(toasts()).toHaveLength(1));
  // Each row gives the label typed here and the x expected in the files. At first 7 from the other
  // computer joins the label from here. Then the node is moved here to 8, against that 7, which is
  // the one clash that is told. Last, the other side's 9 is taken while the longer label from here
  // stays.
  for (const [label, x, isMoved] of [
    ['客', 7],
    ['客厅', 7],
    ['客厅', 8, true],
    ['客厅里', 9],
  ] as const) {
    if (isMoved) nodeById('v1')?.x(x);
    if (x === 9) {
      // The user has been away with the panel open, and the other computer has gone on.
      desktop.disk.set(villa.path, canvasOf([{ ...card('v1', x), label: '客厅' }, card('v2')]));
      dispatchEvent(new Event('focus'));
    }
    write(label);
    await saveCanvasNow();
    expect(desktop.disk.get(villa.path)?.nodes[0]).toEqual({ ...card('v1', x), label });
    // Where one of them has given way, it is among the versions.
    expect(toasts().filter((words) => words?.includes('版本历史')).length).toBe(x > 7 ? 1 : 0);
  }
  // Escape gives up the label and lets the newer canvas in: the node moves to 9, and the label is
  // gone from the files too.
  giveUp();
  await vi.waitFor(() => expect(nodeById('v1')?.x()).toBe(9));
  expect(desktop.disk.get(villa.path)?.nodes).toEqual([card('v1', 9), card('v2')]);
});

test('a project that was left while its files were looked at takes no other computer’s work from the next one', async () => {
  const looking = gate();
  await openOnCanvas(villa);
  desktop.before = async (name, path) => {
    if (path !== villa.path) return;
    // A synchronising program has touched them.
    if (name === 'canvas:isCurrent') return false;
    if (name === 'canvas:load') await looking.wait;
  };
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(desktop.asked.at(-1)).toBe('canvas:load'));
  await openOnCanvas(flat);
  renameNode(nodeById('f1') ?? putCard('f1'));
  desktop.disk.set(flat.path, canvasOf([card('f1', 7)]));
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(toasts()).toHaveLength(1));
  // Villa's answer arrives only now, while flat has newer files of its own waiting behind the open
  // panel. If the late answer replaced or cleared those, the save below would lose the x of 7.
  looking.open();
  await new Promise((resolve) => setTimeout(resolve, 20));
  write('客厅');
  await saveCanvasNow();
  expect(desktop.disk.get(flat.path)?.nodes).toEqual([{ ...card('f1', 7), label: '客厅' }]);
  giveUp();
});

test('what another computer has taken back does not return with the next change here', async () => {
  await openOnCanvas(villa);
  const before = desktop.disk.get(villa.path) as CanvasState;
  rename();
  desktop.disk.set(villa.path, canvasOf([card('v1', 7), card('v2')]));
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(toasts()).toHaveLength(1));
  desktop.disk.set(villa.path, before);
  // Emptied so that the canvas:load awaited below is a new reading of the restored files, not the
  // one that found x at 7.
  desktop.asked.length = 0;
  giveUp();
  // Nothing was written.
  expect(isCanvasDirty()).toBe(false);
  await vi.waitFor(() => expect(desktop.asked).toContain('canvas:load'));
  rename();
  write('客厅');
  await saveCanvasNow();
  // The card has its first x again. Had the 7 read earlier still been waiting, it would have been
  // merged into this save.
  expect(desktop.disk.get(villa.path)?.nodes[0]).toEqual({ ...card('v1'), label: '客厅' });
  giveUp();
});

test('what another computer has changed is shown when the user comes back, also after a save in between has failed', async () => {
  await openOnCanvas(villa);
  pointer('pointerdown', 1)();
  desktop.disk.set(villa.path, canvasOf([card('v1'), card('theirs')]));
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(desktop.asked.at(-1)).toBe('canvas:load'));
  putCard('mine');
  afterMutation();
  desktop.before = (name) => (name === 'canvas:saveDiff' ? { ok: false, msg: '磁盘已满' } : undefined);
  pointer('pointerup', 0)();
  await vi.waitFor(() => expect(toasts()).toEqual(['保存失败：磁盘已满']));
  desktop.before = () => {};
  expect(await saveCanvasNow()).toBe(true);
  // The save succeeds, but the canvas goes on showing v2 and lacks the other computer's card. It
  // takes the next return to the window to bring the two together.
  expect(shown()).toEqual(['v1', 'v2', 'mine']);
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(shown()).toEqual(['v1', 'theirs', 'mine']));
});

test('a project whose canvas was still on its way is shown once that has come, and the empty one is never saved over it', async () => {
  // With no file there is nothing to read or remember, so the project opens as an empty new one.
  // That is the state in which a return to the window looks for a canvas again instead of checking
  // a known one.
  desktop.disk.delete(flat.path);
  await openOnCanvas(flat);
  expect(shown()).toEqual([]);
  desktop.disk.set(flat.path, canvasOf([card('late')]));
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(shown()).toEqual(['late']));
  expect(desktop.asked).not.toContain('canvas:saveDiff');
});

// The check is told that the files are not current, but the difference is the save made here
// meanwhile. Loading them as foreign would bring a message and empty the history, so the undo at
// the end would have nothing to take back.
test('what is saved while the files are looked at is not taken for another computer’s: it can still be undone', async () => {
  await openOnCanvas(villa);
  const looking = gate();
  desktop.before = async (name) => {
    if (name !== 'canvas:isCurrent') return;
    await looking.wait;
    // A synchronising program has touched them.
    return false;
  };
  dispatchEvent(new Event('focus'));
  pushUndo();
  putCard('mine');
  afterMutation();
  await saveCanvasNow();
  looking.open();
  await vi.waitFor(() => expect(desktop.asked.at(-1)).toBe('canvas:load'));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(toasts()).toEqual([]);
  await undo();
  expect(shown()).toEqual(['v1', 'v2']);
});

test('a picture on its way still arrives when the canvas gives way to a newer one from the disk', async () => {
  await openOnCanvas(villa);
  await openOnCanvas(flat);
  desktop.disk.set(villa.path, canvasOf([card('theirs')]));
  const [looking, storing] = [gate(), gate()];
  desktop.before = (name) => (name === 'canvas:isCurrent' ? looking.wait : undefined);
  await openOnCanvas(villa);
  const scope = projectScope();
  const bringIn = async () => {
    await storing.wait;
    // The import goes on only while its scope is open. A reload for newer files must therefore
    // wait for it or leave that scope open, or the picture would be dropped here.
    if (!scope?.isOpen()) return;
    putCard('photo');
    afterMutation();
  };
  const coming = scope && arriving(scope, bringIn());
  looking.open();
  await vi.waitFor(() => expect(toasts()).toEqual(['项目已在别处更改。还有图片正在导入，完成后再载入最新内容']));
  storing.open();
  await coming;
  // The remembered v1 and v2 give way to the card from the disk, and the photo, which came in
  // before the change, is carried over behind it.
  await vi.waitFor(() => expect(shown()).toEqual(['theirs', 'photo']));
});

test('six projects are kept in memory, the least recently used goes first', async () => {
  const projects = Array.from({ length: 7 }, (_, i) => projectOf(`p${i}`));
  for (const { path } of projects) desktop.disk.set(path, canvasOf([card('x')]));
  for (const project of projects.slice(0, 6)) await prefetchProjectState(project);
  // Using p0 again makes p1 the one unused for longest. Opening p6 as the seventh then pushes p1
  // out, so reading p0 ahead costs no request and p1 has to be loaded anew.
  await openOnCanvas(projects[0] ?? villa);
  await openOnCanvas(projects[6] ?? villa);
  desktop.asked.length = 0;
  await prefetchProjectState(projects[0] ?? villa);
  expect(desktop.asked).toEqual([]);
  await prefetchProjectState(projects[1] ?? villa);
  expect(desktop.asked).toEqual(['canvas:load']);
});
