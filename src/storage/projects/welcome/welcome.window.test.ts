/*
 * Runs the welcome dialog and what starts from it (cards, new projects, project files, backups,
 * the guide, the quote) against a simulated desktop. A test puts replies into `answers`, acts
 * through buttons or the storage functions, then looks at tabs, nodes, toasts and the list of
 * requests. Gates hold a reply back, so that a test can leave, switch or reopen while work is
 * under way. The desktop and the modules' own state are shared by the tests, and `beforeEach`
 * resets just the account, the storage, the toasts and the replies.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { tellOfSave } from '../../../canvas/stage/into-project';
import { nodes } from '../../../canvas/stage/node-list';
import { projectScope } from '../../../canvas/stage/project-scope';
import { GUIDE_PROJECT } from '../../../contract/projects';
import type { Requests } from '../../../contract/requests';
import { enterApp, leaveApp } from '../../../shell/entering';
import { beginWork, jobsInWords } from '../../../shell/lasting-work';
import { signIn } from '../../../shell/session';
import { toasts } from '../../../shell/test-desktop';
import { canvasOf, card, gate, openTestStorage, projectOf, putCard } from '../../canvas/test-storage';
import {
  activateProjectTab,
  closeProjectTab,
  openGuideProject,
  openProject,
  openWelcome,
  registerGuideBuilder,
  registerQuoteWriter,
} from '../index';
import { localWelcomeQuote, normalizeGeneratedQuote, welcomeDateKey } from './daily-quote';
import { WELCOME_QUOTES } from './quotes';
import { closeWelcome } from './welcome-dialog';

const desktop = openTestStorage();
/**
 * Nine is one more than the eight covers that are kept, so the last one forces a cover out.
 */
const projects = ['一', '二', '三', '四', '五', '六', '七', '八', '九'].map(projectOf);
const [first, second, third] = projects as [(typeof projects)[0], (typeof projects)[0], (typeof projects)[0]];

/** What the main process answers, by request. */
let answers: { [Name in keyof Requests]?: unknown } = {};

const dialog = () => document.querySelector<HTMLElement>('#welcome-mask [role=dialog]');
const button = (id: string) => dialog()?.querySelector<HTMLButtonElement>(`#${id}`);
const cards = () => [...(dialog()?.querySelectorAll<HTMLElement>('.recent-card') ?? [])];
const quote = () => dialog()?.querySelector('#welcome-quote')?.textContent;
const names = () => [...document.querySelectorAll('[role=tab] .name')].map((name) => name.textContent);
const shown = () => nodes.map(({ id }) => id);

beforeEach(async () => {
  // Leaving the app may send requests, and those must not get the replies of the test before.
  answers = {};
  await leaveApp();
  localStorage.clear();
  document.getElementById('toasts')?.replaceChildren();
  // Emptied in place, because the desktop goes on adding to this same array.
  desktop.asked.length = 0;
  answers = {
    'account:login': { ok: true, account: { id: 'abc', email: 'a@b.c', name: '主理人' } },
    'project:list': projects,
    'project:keptTabs': '',
  };
  // Looked up at the moment of each request, so a test can change a reply by assigning to
  // `answers`. Set anew here because a test may have put its own function in its place.
  desktop.before = (name) => answers[name as keyof Requests];
  // The one card on each canvas bears its project's name, so `shown()` tells which project is on
  // screen.
  for (const { path, name } of projects) desktop.disk.set(path, canvasOf([card(name)]));
  await signIn({});
});

test('the newest projects have cards with their pictures, and open with a click', async () => {
  answers['project:list'] = [];
  await enterApp();
  expect(dialog()?.textContent).toContain('还没有项目');
  expect(button('btn-backup-project')).toMatchObject({ disabled: true, title: '打开项目后可创建完整备份' });

  answers['project:cover'] = { ok: true, dataURL: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=' };
  // Seven projects are listed, but five get a card.
  answers['project:list'] = projects.slice(0, 7);
  await openWelcome();
  expect(cards().map((card) => card.querySelector('b')?.textContent)).toEqual(['一', '二', '三', '四', '五']);
  expect(cards()[0]?.textContent).toContain('继续最近项目');
  await vi.waitFor(() => expect(cards()[4]?.className).toContain('has-cover'));
  expect(cards()[0]?.style.getPropertyValue('--vd-card-cover')).toContain('R0lGODlh');

  // Eight pictures are kept; the ninth takes the place of the first.
  for (const [list, requests] of [
    [projects.slice(0, 5), 0],
    [projects.slice(4), 4],
    [projects.slice(0, 1), 1],
  ] as const) {
    // Counts the requests of this opening alone. The cache holds 一 to 五 at first, so round one
    // asks for nothing. Round two finds 五 and asks for 六 to 九; with 九 the cache is full and 一
    // goes. Round three therefore has to ask for 一 again.
    desktop.asked.length = 0;
    answers['project:list'] = list;
    await openWelcome();
    await vi.waitFor(() => expect(cards().at(-1)?.className).toContain('has-cover'));
    expect(desktop.asked.filter((name) => name === 'project:cover')).toHaveLength(requests);
  }
  cards()[0]?.click();
  await vi.waitFor(() => expect(shown()).toEqual(['一']));
  expect(dialog()).toBeNull();

  // What has been changed there can have another picture.
  answers['project:cover'] = { ok: true, dataURL: 'data:image/gif;base64,bmV3' };
  const scope = projectScope();
  // A save drops the cover kept for that project, so the next opening has to read it again.
  if (scope) tellOfSave(scope);
  await openWelcome();
  await vi.waitFor(() => expect(cards()[0]?.style.getPropertyValue('--vd-card-cover')).toContain('bmV3'));
  // Another project has come into that folder.
  answers['project:cover'] = { ok: true, dataURL: 'data:image/gif;base64,b3RoZXI=' };
  // The path stays the same and the id differs. Covers are kept under both, so the old picture is
  // not found for the newcomer.
  answers['project:list'] = [{ ...first, id: 'another' }];
  await openWelcome();
  await vi.waitFor(() => expect(cards()[0]?.style.getPropertyValue('--vd-card-cover')).toContain('b3RoZXI'));
  dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(dialog()).toBeNull();
});

test.each([
  [{ ok: false, msg: 'cancel' }, '已取消', []],
  [{ ok: false, msg: '该位置已存在同名文件夹' }, '该位置已存在同名文件夹', []],
  [{ ok: true, project: first }, '已打开：一', ['一']],
])('a new project: %o', async (answer, message, opened) => {
  answers['project:create'] = answer;
  await enterApp();
  dialog()?.querySelector<HTMLElement>('form button')?.click();
  await vi.waitFor(() => expect(toasts()).toEqual([message]));
  // The dialog stays open after a cancel or a failure, so that another try can be made, and closes
  // once a project opens.
  expect([names(), dialog() === null]).toEqual([opened, opened.length > 0]);
});

test('of several project files the last one is shown, and those that are none are counted', async () => {
  answers['project:open'] = { ok: true, project: first, projects: [first, second, third], skipped: ['别的.vd'] };
  await enterApp();
  button('btn-open-proj')?.click();
  await vi.waitFor(() => expect(shown()).toEqual(['三']));
  // All three get a tab in the order of the reply, though just the last is shown.
  expect(names()).toEqual(['一', '二', '三']);
  expect(toasts()).toContain('已跳过 1 个无效工程文件');
});

test('a backup holds what has just been changed, and a restored one opens', async () => {
  const copying = gate();
  await openProject(first);
  putCard('new');
  afterMutation();
  await openWelcome();
  // With the change unsaved, a backup would lack it and a restore would move away from it, so both
  // have to stop when the save fails.
  answers['canvas:saveDiff'] = { ok: false, msg: '磁盘已满' };
  button('btn-backup-project')?.click();
  await vi.waitFor(() => expect(toasts()).toContain('项目保存失败，已取消备份'));
  button('btn-restore-backup')?.click();
  await vi.waitFor(() => expect(toasts()).toContain('当前项目保存失败，已取消恢复'));
  // Matches `project:backup` and `project:restoreBackup` alike: neither may have been sent.
  expect(desktop.asked.filter((name) => /backup/i.test(name))).toEqual([]);

  // Without a prepared reply the simulated disk handles the save itself, which is how the new card
  // gets there.
  delete answers['canvas:saveDiff'];
  // 2 ** 21 bytes are 2 × 1024 × 1024, hence the 2.00 MB in the toast.
  answers['project:backup'] = copying.wait.then(() => ({ ok: true, path: '/backup', bytes: 2 ** 21 }));
  button('btn-backup-project')?.click();
  await vi.waitFor(() => expect(desktop.asked).toContain('project:backup'));
  // The card is on the disk by the time the backup is asked for, so the save came first.
  expect(desktop.disk.get(first.path)?.nodes).toEqual([card('一'), card('new')]);
  // A dialog opened during the copying must know of it too; otherwise a second backup could be
  // started.
  await openWelcome();
  expect(button('btn-backup-project')).toMatchObject({
    disabled: true,
    textContent: expect.stringContaining('备份中…'),
  });
  copying.open();
  await vi.waitFor(() => expect(toasts()).toContain('项目备份完成 · 2.00 MB'));
  expect(button('btn-backup-project')?.disabled).toBe(false);

  answers['project:restoreBackup'] = { ok: true, project: second, bytes: 100 };
  button('btn-restore-backup')?.click();
  await vi.waitFor(() => expect(shown()).toEqual(['二']));
  expect(toasts()).toContain('项目备份已恢复 · 100 B');

  // Whoever has gone back to work stays there.
  const restoring = gate();
  answers['project:restoreBackup'] = restoring.wait.then(() => ({ ok: true, project: third, bytes: 100 }));
  await openWelcome();
  button('btn-restore-backup')?.click();
  await vi.waitFor(() => expect(jobsInWords()).toBe('1 个恢复任务'));
  // Closed before the restore ends: the project then gets its tab, but 二 stays on screen.
  closeWelcome();
  restoring.open();
  await vi.waitFor(() => expect(toasts()).toContain('已打开：三'));
  expect([names(), shown()]).toEqual([['一', '二', '三'], ['二']]);
});

test('a drive that does not answer keeps nobody from a restore, or from another project', async () => {
  const drive = gate();
  await openProject(first);
  await openWelcome();
  putCard('new');
  afterMutation();
  // Each request for the first project's path now hangs until the gate opens, its save included.
  desktop.before = (name, path) => (path === first.path ? drive.wait : answers[name as keyof Requests]);
  answers['project:restoreBackup'] = { ok: false, msg: 'cancel' };
  // Must come before the click, so that a time limit set by the click runs on the fake clock.
  vi.useFakeTimers();
  button('btn-restore-backup')?.click();
  // The async form also lets promises settle between timers. After these five seconds the restore
  // has to have gone ahead without the save.
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(desktop.asked).toContain('project:restoreBackup');
  // With the drive back, the change can be stored, and closing the tab succeeds.
  drive.open();
  expect(await closeProjectTab(first.id)).toBe(true);

  const other = gate();
  desktop.before = (name, path) => (path === second.path ? other.wait : answers[name as keyof Requests]);
  const press = async (name: string) => {
    await openWelcome();
    cards()
      .find((card) => card.querySelector('b')?.textContent === name)
      ?.click();
  };
  await press('二');
  // The tab is there while the canvas is still being read, so `names()` is checked here and not
  // `shown()`.
  await vi.waitFor(() => expect(names()).toEqual(['二']));
  await press('三');
  await vi.waitFor(() => expect(shown()).toEqual(['三']));
  // Lets the held read finish, so that it does not hang on into the next test.
  other.open();
});

test('a restore counts as running, and ends in the account that has begun it', async () => {
  const copying = gate();
  answers['project:restoreBackup'] = copying.wait.then(() => ({ ok: true, project: second, bytes: 100 }));
  await enterApp();
  button('btn-restore-backup')?.click();
  await vi.waitFor(() => expect(jobsInWords()).toBe('1 个恢复任务'));
  // A running restore does not keep anyone from leaving the app.
  expect(await leaveApp()).toBe(true);
  answers['account:login'] = { ok: true, account: { id: 'def', email: 'd@e.f', name: '助理' } };
  await signIn({});
  await enterApp();
  copying.open();
  await vi.waitFor(() => expect(toasts()).toContain('项目备份已恢复到原账号 · 100 B'));
  // The second account gets the notice but no tab, and the job is off the list.
  expect([names(), jobsInWords()]).toEqual([[], '']);
});

test('projects that come slowly are not opened for the next account', async () => {
  const reading = gate();
  answers['project:create'] = reading.wait.then(() => ({ ok: true, project: first }));
  answers['project:open'] = reading.wait.then(() => ({ ok: true, projects: [second, third], skipped: ['别的.vd'] }));
  await enterApp();
  dialog()?.querySelector<HTMLElement>('form button')?.click();
  button('btn-open-proj')?.click();
  // Both requests have to be on their way before the account changes, or nothing would come late.
  await vi.waitFor(() => expect(desktop.asked).toEqual(expect.arrayContaining(['project:create', 'project:open'])));
  expect(await leaveApp()).toBe(true);
  answers['account:login'] = { ok: true, account: { id: 'def', email: 'd@e.f', name: '助理' } };
  await signIn({});
  await enterApp();
  reading.open();
  await vi.waitFor(() => expect(toasts()).toEqual(['已跳过 1 个无效工程文件']));
  // Nothing signals that a project was not opened, so a late opening gets a moment to show itself.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(names()).toEqual([]);
});

test('the guide is offered once it can be written, and is never written into another project', async () => {
  await openWelcome();
  // Holds only while no earlier test has registered a builder, since the module keeps it from then
  // on.
  expect(button('btn-guide-foot')).toBeNull();
  const build = vi.fn(async () => true);
  registerGuideBuilder(build);
  await openWelcome();
  expect(button('btn-guide-foot')).not.toBeNull();

  answers['project:guide'] = { ok: true, project: second, exists: false };
  await openProject(first);
  // Running work keeps the first project on screen. The guide gets a tab, but `openProject`
  // answers no, and the builder must not run on the canvas of 一.
  const end = beginWork({ scope: projectScope(), running: 1 });
  await openGuideProject();
  expect([names(), shown(), build.mock.calls]).toEqual([['一', '二'], ['一'], []]);
  end();
  await openGuideProject();
  expect([shown(), build.mock.calls.length]).toEqual([['二'], 1]);
  build.mockRejectedValueOnce(new Error('磁盘空间不足'));
  await openGuideProject();
  expect(toasts()).toContain('说明书内容构建失败：磁盘空间不足');
  // Now the guide exists and its canvas has a card, so the builder is left alone and the count
  // stays at two.
  answers['project:guide'] = { ok: true, project: second, exists: true };
  await openGuideProject();
  expect(build).toHaveBeenCalledTimes(2);
});

test('a guide that was made anew takes the place of the one in its tab', async () => {
  const build = vi.fn(async () => true);
  registerGuideBuilder(build);
  const guide = { ...projectOf('说明书'), id: GUIDE_PROJECT };
  desktop.disk.set(guide.path, canvasOf([card('old')]));
  await openProject(guide);
  await openProject(first);
  // Stands for the old guide having been moved away: nothing is stored at its path any more.
  desktop.disk.delete(guide.path);
  answers['project:guide'] = { ok: true, project: guide, exists: false, earlier: '说明书（旧版）' };
  await openGuideProject();
  // The card `old` must not come back from what the tab had kept. The builder here adds nothing,
  // so the canvas stays empty.
  expect([shown(), build.mock.calls.length]).toEqual([[], 1]);
});

test('a guide that is left before it is written is written when it is seen again, and nobody is alarmed', async () => {
  const writing = gate();
  const build = vi.fn(async () => {
    await writing.wait;
    return false;
  });
  registerGuideBuilder(build);
  const guide = { ...projectOf('说明书'), id: GUIDE_PROJECT };
  answers['project:guide'] = { ok: true, project: guide, exists: false };
  // Not awaited yet, because it ends only after the gate opens.
  const opening = openGuideProject();
  await vi.waitFor(() => expect(build).toHaveBeenCalledTimes(1));
  await openProject(first);
  writing.open();
  await opening;
  // The builder answered false, but the guide's scope was no longer open, so no toast is due.
  expect(toasts().join()).not.toContain('说明书内容构建失败');

  // Leaving it has stored it as it was.
  answers['project:guide'] = { ok: true, project: guide, exists: true };
  build.mockImplementation(async () => {
    putCard('cover');
    return true;
  });
  // The tab's canvas is empty when it is ready, which starts the writing without a press of the
  // guide button.
  await activateProjectTab(GUIDE_PROJECT);
  await vi.waitFor(() => expect(build).toHaveBeenCalledTimes(2));
  // The card `cover` makes the guide count as written, so opening it again builds nothing.
  await openGuideProject();
  expect(build).toHaveBeenCalledTimes(2);
});

test('each day has its quote; an engine is asked once a day for a new one', async () => {
  // Not at midnight.
  vi.setSystemTime(new Date(2026, 2, 5, 12));
  // Gives back the real date even when an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  expect(WELCOME_QUOTES.filter((text) => !/^.{13,19}。$/.test(text))).toEqual([]);
  expect(new Set(WELCOME_QUOTES).size).toBe(30);
  // The character codes of the date add up to 486 and those of the account id `abc` to 294.
  // Together that is 780, which 30 divides evenly, so the index is 0.
  expect(localWelcomeQuote('2026-01-01')).toBe(WELCOME_QUOTES[0]);

  const writing = gate();
  const write = vi.fn(async () => {
    await writing.wait;
    return '金句：光落下的地方，就是家的中心。还有更多解释';
  });
  registerQuoteWriter(write);
  await openWelcome();
  expect(quote()).toBe(localWelcomeQuote(welcomeDateKey()));
  // The day is already marked as asked, so this opening does not ask again. The first opening's
  // request is still waiting, and its redraw reaches whichever dialog is open then.
  await openWelcome();
  writing.open();
  // The label in front is cut off and the text ends at the first 。, which leaves 13 characters,
  // within the allowed 6 to 34.
  await vi.waitFor(() => expect(quote()).toBe('光落下的地方，就是家的中心'));
  await openWelcome();
  expect(quote()).toBe('光落下的地方，就是家的中心');
  expect(write).toHaveBeenCalledTimes(1);

  for (const [answer, expected] of [
    ['“好的房间会呼吸”', '好的房间会呼吸'],
    ['```\n代码\n```', ''],
    ['很'.repeat(40), ''],
    ['短！长一些的句子也许可以用', '短！长一些的句子也许可以用'],
  ] as const) {
    // Code fences leave nothing, and 40 characters are too many. In the last case the first
    // sentence has one character, so the whole text of 13 is taken instead.
    expect(normalizeGeneratedQuote(answer)).toBe(expected);
  }
});
