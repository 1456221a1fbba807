/*
 * Drives opening, switching, leaving and signing in through the page's real modules, with a test
 * storage in place of the main process. A request first goes to desktop.before; where that gives
 * undefined, the test storage answers from desktop.disk, a map from project path to canvas. The
 * tests then compare what the page shows with what reached that map. The open project lives in
 * module state that outlasts a test, so the setup has to leave the app before it signs in afresh.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { afterMutation } from '../canvas/engine/after-mutation';
import { nodes } from '../canvas/engine/node-list';
import type { ProjectRecord } from '../contract/projects';
import { enterApp, leaveApp } from '../shell/entering';
import { saveBeforeExit, unsavedProjects } from '../shell/leaving';
import { signIn } from '../shell/session';
import { openProject } from './projects';
import { canvasOf, card, gate, openTestStorage, projectOf, putCard } from './test-storage';

const desktop = openTestStorage();

/**
 * Six projects, one more than the welcome dialog shows. The name serves as the id too, which is
 * why the stored tab is expected under the id 别墅.
 */
const projects = ['样板间', '别墅', '公寓', '民宿', '展厅', '茶室'].map(projectOf);
const [first, second] = projects as [ProjectRecord, ProjectRecord];

/** What the main process answers beside the canvas requests, by request. */
let answers: Record<string, unknown> = {};

const shown = () => nodes.map(({ id }) => id);
const tab = () => document.querySelector('#project-tabs [role=tab]');
const dialog = () => document.querySelector('#welcome-mask [role=dialog]');
const lastToast = () => document.querySelector('#toasts')?.lastElementChild?.textContent;
const stored = () => JSON.parse(localStorage.getItem('vd_project_tabs_v1:u1') ?? 'null');

beforeEach(async () => {
  // Leaving still runs with the answers of the test before. A test that ends with unsaved changes
  // and a failing save would keep its project open into the next one.
  await leaveApp();
  localStorage.clear();
  answers = {
    'account:login': { ok: true, account: { id: 'u1', email: 'a@b.c', name: '主理人' } },
    'project:list': [],
  };
  // Looks the answer up at the time of the request, so a test can add or delete one halfway
  // through.
  desktop.before = (name) => answers[name];
  // Each canvas holds a single card named after its project, so shown() tells which project is
  // open.
  for (const { path, name } of projects) desktop.disk.set(path, canvasOf([card(name)]));
  await signIn({});
});

test('the welcome dialog shows the newest projects and opens them; the next sign-in finds the last one open', async () => {
  await enterApp();
  expect(dialog()?.textContent).toContain('还没有项目');
  answers['project:list'] = projects;
  document.getElementById('btn-welcome')?.click();
  await vi.waitFor(() => expect(dialog()?.querySelectorAll('.recent-card')).toHaveLength(5));
  expect(dialog()?.querySelector('.recent-card')?.textContent).toMatch(/继续最近项目\s*样板间/);
  dialog()?.querySelectorAll<HTMLElement>('.recent-card')[1]?.click();
  await vi.waitFor(() => expect(shown()).toEqual(['别墅']));
  expect(dialog()).toBeNull();
  expect(stored()).toMatchObject({ tabs: [{ id: '别墅', name: '别墅', path: second.path }], activeTabId: '别墅' });

  await leaveApp();
  expect(shown()).toEqual([]);
  expect(tab()).toBeNull();
  await signIn({});
  await enterApp();
  // The list still begins with 样板间, but restoreProject takes its newest entry only if that was
  // opened later than the stored tab.
  await vi.waitFor(() => expect(shown()).toEqual(['别墅']));
  expect(dialog()).toBeNull();
  expect(tab()?.textContent).toContain('别墅');
});

test('after a crash that took the page storage with it, the last project is open again', async () => {
  // With the page storage empty, the stored time counts as 0, so the first project of the list
  // wins.
  answers['project:list'] = projects;
  await enterApp();
  await vi.waitFor(() => expect(shown()).toEqual(['样板间']));
});

test('opening another project saves the open one first, and stays when that fails', async () => {
  await openProject(first);
  putCard('new');
  afterMutation();
  expect(unsavedProjects()).toEqual(['样板间']);
  expect(tab()?.querySelector('[aria-label=有未保存更改]')).not.toBeNull();

  // Only saving fails from here on. The switch, the sign-out and the exit all have to refuse, and
  // the new card must stay on the canvas.
  answers['canvas:saveDiff'] = { ok: false, msg: '磁盘已满' };
  expect(await openProject(second)).toBe(false);
  expect(lastToast()).toBe('当前项目保存失败，已取消切换');
  expect(await leaveApp()).toBe(false);
  expect(await saveBeforeExit()).toBe(false);
  expect(shown()).toEqual(['样板间', 'new']);

  // The save now reaches the disk, so the card that was held back ends up in the first project's
  // canvas.
  delete answers['canvas:saveDiff'];
  expect(await openProject(second)).toBe(true);
  expect(shown()).toEqual(['别墅']);
  expect(unsavedProjects()).toEqual([]);
  expect(desktop.disk.get(first.path)?.nodes).toEqual([card('样板间'), card('new')]);
});

test('a copy of the open project is another canvas, and a moved one takes its unsaved changes along', async () => {
  // Same id, other path: the old folder still answers, so the unsaved card is saved there before
  // the copy opens.
  const copy = { ...first, path: '/projects/副本' };
  desktop.disk.set(copy.path, canvasOf([card('copied')]));
  await openProject(first);
  putCard('new');
  afterMutation();
  expect(await openProject(copy)).toBe(true);
  expect(shown()).toEqual(['copied']);
  expect(desktop.disk.get(first.path)?.nodes).toEqual([card('样板间'), card('new')]);

  const moved = { ...first, path: '/projects/移动' };
  desktop.disk.set(moved.path, canvasOf([card('copied')]));
  // The copy's folder is gone now. activateNow therefore points the open project at the new path
  // before saving, and the unsaved card lands there.
  desktop.before = (name, path) =>
    path === copy.path ? { ok: false, source: 'error', msg: '项目文件夹不存在' } : answers[name];
  putCard('new');
  afterMutation();
  expect(await openProject(moved)).toBe(true);
  expect(shown()).toEqual(['copied', 'new']);
  expect(desktop.disk.get(moved.path)?.nodes).toEqual([card('copied'), card('new')]);
});

test('two projects asked for in quick succession open one after the other', async () => {
  const reading = gate();
  desktop.before = (name, path) => (name === 'canvas:load' && path === first.path ? reading.wait : undefined);
  const both = [openProject(first), openProject(second)];
  await vi.waitFor(() => expect(tab()?.textContent).toContain('样板间'));
  // The tab changes before the canvas is read, while the second switch waits in the chain behind
  // the first.
  expect(shown()).toEqual([]);
  reading.open();
  expect(await Promise.all(both)).toEqual([true, true]);
  expect(shown()).toEqual(['别墅']);
});

test('signing out while a project loads holds up nobody, and leaves no tab', async () => {
  const reading = gate();
  desktop.before = (name, path) => (path === first.path ? reading.wait : answers[name]);
  const opening = openProject(first);
  await vi.waitFor(() => expect(tab()?.textContent).toContain('样板间'));
  await leaveApp();
  await signIn({});
  // Switches are chained, so this can succeed only once the first opening has settled. The gate is
  // still shut, which shows that leaving settles it.
  expect(await openProject(second)).toBe(true);
  // The late answer for 样板间 comes when 别墅 is open, and must change neither tab nor canvas.
  reading.open();
  expect(await opening).toBe(false);
  expect(tab()?.textContent).toContain('别墅');
  expect(shown()).toEqual(['别墅']);
});

test('a project that cannot be loaded lets the user go on to another at once', async () => {
  answers['canvas:load'] = { ok: false, state: null, source: 'error', msg: '画布存档无法读取' };
  expect(await openProject(first)).toBe(false);
  // A canvas that failed to load counts as having nothing unsaved, so it does not block the next
  // switch.
  expect(unsavedProjects()).toEqual([]);
  delete answers['canvas:load'];
  expect(await openProject(second)).toBe(true);
  expect(shown()).toEqual(['别墅']);
});

test.each([
  [{ ok: false, msg: 'cancel' }, '已取消', false],
  [{ ok: false, msg: '该位置已存在同名文件夹' }, '该位置已存在同名文件夹', false],
  [{ ok: true, project: first }, '已打开：样板间', true],
])('a new project from the welcome dialog: %o', async (answer, message, opens) => {
  answers['project:create'] = answer;
  await enterApp();
  dialog()?.querySelector<HTMLElement>('form button')?.click();
  await vi.waitFor(() => expect(lastToast()).toBe(message));
  expect(dialog() === null).toBe(opens);
  // After a failure this closes the dialog that stayed open; after a success there is none left to
  // close.
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(dialog()).toBeNull();
});
