/*
 * Drives the version history through its real dialog against a test desktop that keeps the project
 * files in memory. Before each test the same two cards are put on the disk and opened, and
 * `answers` decides what the requests give back. The tests then press buttons and compare three
 * things: the cards on the canvas, the cards on the disk and the requests that were sent. Gates
 * hold a request open, so that something else can happen in the middle of a save or a restore.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { arriving } from '../../canvas/stage/arrivals';
import { redo, undo } from '../../canvas/stage/history/history';
import { nodeKind, registerNodeKind } from '../../canvas/stage/node-kinds';
import { nodeById, nodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { registerSection } from '../../canvas/stage/state-sections';
import { beginWork } from '../../shell/lasting-work';
import { toasts } from '../../shell/test-desktop';
import { openOnCanvas } from '../canvas/loading';
import { forgetProjectState } from '../canvas/project-cache';
import { isCanvasDirty } from '../canvas/save-status';
import { saveCanvasNow } from '../canvas/saving';
import { canvasOf, card, gate, openTestStorage, projectOf, putCard } from '../canvas/test-storage';
import { restoreVersion } from './restore-version';
import { openVersionHistory } from './version-history';

const desktop = openTestStorage();
const villa = projectOf('别墅');
const version = {
  id: '1700000000000-abcd',
  createdAt: new Date(2024, 2, 5, 9, 7).getTime(),
  label: '客厅 <b>方案</b>',
  kind: 'manual',
  stats: { nodes: 2, edges: 0 },
  bytes: 1536,
};
/**
 * The content of the project and of its version alike: card a at x 1 and card b at x 2. It is
 * cloned wherever it goes onto the disk, so that a save in one test does not change it for the
 * next.
 */
const kept = canvasOf([card('a', 1), card('b', 2)]);

/** How the main process answers what is asked about versions; a restore replaces what is on the disk. */
let answers: Record<string, unknown>;

beforeEach(async () => {
  answers = {
    'version:list': [version, { ...version, id: '1-a', kind: 'auto', label: '自动版本', bytes: 512 }],
    'version:create': { ok: true, meta: version },
    'version:restore': { ok: true, state: kept, revision: 0, bytes: 1, meta: version },
  };
  // A restore changes the disk before its answer is given, as the order in the tests below needs.
  // A name without an entry gives undefined, and the test desktop then answers from its disk.
  desktop.before = (name, path) => {
    if (name === 'version:restore') desktop.disk.set(path, structuredClone(kept));
    return answers[name];
  };
  desktop.disk.set(villa.path, structuredClone(kept));
  // Without this the project could be opened from memory, with what the test before has left
  // there.
  forgetProjectState(villa);
  for (const mask of document.querySelectorAll('.modal-mask')) mask.remove();
  await openOnCanvas(villa);
  // Opening asks and may tell things, too. Both records are emptied last, so that they hold only
  // what the test itself causes.
  document.getElementById('toasts')?.replaceChildren();
  desktop.asked.length = 0;
});

/**
 * A card is written as its id and x, so a1 is card a at x 1.
 */
const places = () => nodes.map(({ id, sceneNode }) => `${id}${sceneNode.x()}`);
const stored = () => desktop.disk.get(villa.path)?.nodes.map(({ id, x }) => `${id}${x}`);
/**
 * Takes the last button with that text. In the list this is the lowest row, and once the question
 * is open it is the button of the question, though both read 恢复.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].filter((element) => element.textContent?.trim() === text).at(-1);

/** Presses a button of the dialog and says yes to what it asks. */
async function choose(action: string, confirm: string): Promise<void> {
  // The question needs the list to be drawn first, and the second press has to wait for the
  // question, or it would hit the row again.
  await openVersionHistory();
  button(action)?.click();
  await vi.waitFor(() => expect(document.querySelector('.modal-mask.top')).not.toBeNull());
  button(confirm)?.click();
}

/**
 * Moves the card without an undo step of its own, which the undo test below relies on.
 */
function moveFirst(x: number): void {
  nodeById('a')?.x(x);
  afterMutation();
}

test('the dialog lists the versions with their sizes', async () => {
  await openVersionHistory();
  const text = document.querySelector('.dialog-card')?.textContent?.replace(/\s+/g, ' ');
  // 1536 and 512 bytes make 2048, shown as 2.0 KB.
  expect(text).toContain('自动 1/30 · 手动 1/100 · 占用 2.0 KB');
  expect(text).toContain('客厅 <b>方案</b> 手动 · 2024/03/05 09:07 · 2 节点 · 0 连线 · 1.5 KB');
  answers['version:list'] = [];
  await openVersionHistory();
  // The second opening has closed the first dialog.
  expect(document.querySelectorAll('.dialog-card')).toHaveLength(1);
  expect(document.querySelector('.dialog-card')?.textContent).toContain('还没有历史版本');
});

test('a version is restored once the canvas is saved, and what follows is saved on top of it', async () => {
  deleteNodes(new Set(['b']));
  moveFirst(5);
  await choose('恢复', '恢复');
  await vi.waitFor(() => expect(toasts()).toContain('已恢复版本：客厅 <b>方案</b>'));
  // The save comes before the restore, so the deletion and the move are on the disk before the
  // version takes their place.
  expect(desktop.asked.filter((name) => !name.endsWith('apiVersion'))).toEqual([
    'version:list',
    'canvas:saveDiff',
    'version:restore',
  ]);
  expect(document.querySelector('.modal-mask')).toBeNull();
  expect(places()).toEqual(['a1', 'b2']);

  // The first undo takes back the restore and gives a5 without b. The second takes back the
  // deletion: b returns, but a stays at 5, since its move was no step.
  await undo();
  expect(places()).toEqual(['a5']);
  await undo();
  expect(places()).toEqual(['a5', 'b2']);
  await redo();
  await redo();
  expect(places()).toEqual(['a1', 'b2']);
  putCard('c');
  moveFirst(7);
  await saveCanvasNow();
  // The version's b2 is still there beside the changes made after it, so the save was built on the
  // version and not on the canvas before it.
  expect(stored()).toEqual(['a7', 'b2', 'c0']);
  expect(isCanvasDirty()).toBe(false);
});

test('whoever closes the dialog before a slow disk has answered keeps the canvas', async () => {
  // The gate keeps the save from ending until the dialog has been closed.
  const writing = gate();
  desktop.before = (name) => (name === 'canvas:saveDiff' ? writing.wait : answers[name]);
  moveFirst(5);
  await choose('恢复', '恢复');
  await vi.waitFor(() => expect(desktop.asked).toContain('canvas:saveDiff'));
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(document.querySelector('.modal-mask')).toBeNull();
  writing.open();
  await vi.waitFor(() => expect(isCanvasDirty()).toBe(false));
  // Lets the rest of the restore run to its end, so that a request sent too late would be seen
  // here.
  await new Promise((resolve) => setTimeout(resolve));
  expect([desktop.asked.includes('version:restore'), places()]).toEqual([false, ['a5', 'b2']]);
});

test('pictures that are on the canvas already are not loaded again for a version', async () => {
  const kind = nodeKind('image');
  const before = nodeById('a');
  if (!kind || !before) throw new Error('there are no cards');
  const picture = document.createElement('canvas');
  const showElement = vi.fn();
  const { build } = kind;
  registerNodeKind({
    ...kind,
    // Rebuilt cards begin as placeholders and every card names the same picture, so the element of
    // the old one can be handed on.
    build: (...from) => Object.assign(build(...from), { vdLodQuality: 'placeholder' as const }),
    pictures: { picture: () => 'content-1.jpg', element: () => picture, showElement },
  });
  // Marks the old card as one whose picture is loaded.
  before.vdLodQuality = 256;
  await choose('恢复', '恢复');
  await vi.waitFor(() => expect(toasts()).toContain('已恢复版本：客厅 <b>方案</b>'));
  expect(showElement).toHaveBeenCalledWith(nodeById('a'), picture);
  // The card itself is a new one; only its picture was kept.
  expect(nodeById('a')).not.toBe(before);
  // The registry outlasts the test, so the former kind is put back.
  registerNodeKind(kind);
});

test('no version is restored while work runs that would end on another canvas than it began on', async () => {
  const end = beginWork({ scope: projectScope(), running: 1 });
  await openVersionHistory();
  // This press is refused before any question appears. The direct call below reaches the check
  // inside the turn and reports through its answer, without a toast.
  button('恢复')?.click();
  // Also when it has begun after the question was answered.
  expect(await restoreVersion(villa, version.id)).toMatchObject({ ok: false });
  // The first work has to end, or its refusal would come again instead of the one for the import.
  end();
  const importing = gate();
  const scope = projectScope();
  const arrival = scope && arriving(scope, importing.wait);
  button('恢复')?.click();
  expect(toasts()).toEqual(['当前项目还有生成任务运行中，完成后再恢复版本', '还有图片正在导入，完成后再恢复版本']);
  expect(desktop.asked).not.toContain('version:restore');
  importing.open();
  await arrival;
});

test('a version that the canvas cannot take leaves it as it was, on the disk, too', async () => {
  registerSection({
    key: 'materials',
    // Fails only for the state made below, so that loading and saving the usual one goes on.
    read: (value) => {
      if (value?.broken) throw new Error('材质无法读取');
    },
    write: () => ({}),
    reset: () => {},
  });
  moveFirst(5);
  answers['version:restore'] = {
    ok: true,
    state: { ...kept, materials: { broken: 1 } },
    revision: 0,
    bytes: 1,
    meta: version,
  };
  await choose('恢复', '恢复');
  await vi.waitFor(() => expect(toasts()).toContain('恢复失败：材质无法读取'));
  expect(places()).toEqual(['a5', 'b2']);
  // The restore had put a1 on the disk. The save scheduled after the failure writes the whole
  // canvas, which brings a5 back.
  await vi.waitFor(() => expect([stored(), isCanvasDirty()]).toEqual([['a5', 'b2'], false]));
});

test('a save that falls due while a version is being restored adds nothing to it', async () => {
  const restoring = gate();
  const { before } = desktop;
  desktop.before = async (name, path) => {
    // The disk already holds the version when the gate closes, while the canvas still shows the
    // old cards. That is the moment in which a save could mix the two.
    const answer = before(name, path);
    if (name === 'version:restore') await restoring.wait;
    return answer;
  };
  await choose('恢复', '恢复');
  await vi.waitFor(() => expect(desktop.asked).toContain('version:restore'));
  putCard('late');
  afterMutation();
  // Started but not awaited yet: it has to wait for the restore, which ends only after the gate
  // opens.
  const saving = saveCanvasNow();
  restoring.open();
  await saving;
  expect(places()).toEqual(['a1', 'b2']);
  expect(stored()).toEqual(['a1', 'b2']);
});

test('a version restored while the project was loaded anew is what the canvas shows and goes on from', async () => {
  await openVersionHistory();
  button('恢复')?.click();
  await vi.waitFor(() => expect(document.querySelector('.modal-mask.top')).not.toBeNull());
  // Another computer has changed the files.
  desktop.disk.set(villa.path, canvasOf([card('theirs', 3)]));
  // The project is opened anew while the question stands, so the restore has to replace this later
  // canvas and not the one that the dialog was opened over.
  forgetProjectState(villa);
  await openOnCanvas(villa);
  button('恢复')?.click();
  await vi.waitFor(() => expect(toasts()).toContain('已恢复版本：客厅 <b>方案</b>'));
  expect(places()).toEqual(['a1', 'b2']);
  moveFirst(7);
  await saveCanvasNow();
  expect(stored()).toEqual(['a7', 'b2']);
});

test('a project whose canvas is damaged comes back with one of its versions', async () => {
  answers['canvas:load'] = { ok: false, state: null, source: 'error', msg: '画布存档已损坏' };
  forgetProjectState(villa);
  await openOnCanvas(villa);
  expect(places()).toEqual([]);
  await openVersionHistory();
  // There is no canvas to save from, yet the restore button stays usable.
  expect(button('保存当前版本')?.disabled).toBe(true);
  button('恢复')?.click();
  await vi.waitFor(() => expect(document.querySelector('.modal-mask.top')).not.toBeNull());
  // Has to go before the answer is confirmed, because the restored project is loaded again from
  // the disk.
  delete answers['canvas:load'];
  button('恢复')?.click();
  await vi.waitFor(() => expect(places()).toEqual(['a1', 'b2']));
  moveFirst(7);
  await saveCanvasNow();
  expect(stored()).toEqual(['a7', 'b2']);
});

test.each([
  ['恢复', '恢复'],
  ['保存当前版本', '确认'],
])('%s stops when the canvas cannot be saved', async (action, confirm) => {
  moveFirst(5);
  answers['canvas:saveDiff'] = { ok: false, msg: '磁盘空间不足' };
  await choose(action, confirm);
  // Exactly one toast: the save tells of its failure, and the action adds none.
  await vi.waitFor(() => expect(toasts()).toEqual(['保存失败：磁盘空间不足']));
  // The buttons are free again, so the user can try once more.
  await vi.waitFor(() => expect(button(action)?.disabled).toBe(false));
  expect(desktop.asked).not.toContainEqual(expect.stringMatching(/version:(create|restore)/));
  expect(places()).toEqual(['a5', 'b2']);
});

test.each([
  ['恢复', '恢复', { 'version:restore': { ok: false, msg: '版本文件无效或已损坏' } }, '版本文件无效或已损坏'],
  ['保存当前版本', '确认', {}, '已保存版本'],
  [
    '保存当前版本',
    '确认',
    { 'version:create': { ok: true, meta: { ...version, unchanged: true } } },
    '内容未变化，已沿用现有版本',
  ],
])('%s tells how it ended: %o', async (action, confirm, others, message) => {
  // The third column replaces single answers; an empty one keeps the usual success.
  Object.assign(answers, others);
  await choose(action, confirm);
  await vi.waitFor(() => expect(toasts()).toContain(message));
  expect(places()).toEqual(['a1', 'b2']);
});
