/*
 * Plays a user who opens, switches, closes, drags and renames projects, against a test storage in
 * place of the desktop side. Each test reads the outcome from the page, the canvas nodes and the
 * stored canvases. `answers` and `desktop.before` decide what a request gets back, so a test makes
 * a save fail or hang by changing them in the middle of its run. `beforeEach` signs out, fills the
 * storage and signs in again, but the four project records are shared by all tests, and a path
 * changed in one stays changed in the next.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { nodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { setView } from '../../canvas/stage/view/view';
import type { ProjectRecord } from '../../contract/projects';
import { enterApp, leaveApp } from '../../shell/entering';
import { beginWork, lasting, unsavedProjects } from '../../shell/lasting-work';
import { show } from '../../shell/page-elements';
import { signIn } from '../../shell/session';
import { forgetProjectState } from '../canvas/project-cache';
import { canvasOf, card, gate, openTestStorage, projectOf, putCard } from '../canvas/test-storage';
import { activateProjectTab, closeProjectTab, openProject } from './index';
import { tabList } from './tab-list';

const desktop = openTestStorage();

/**
 * `map` returns an array of unknown length to the compiler, so the cast promises the four
 * elements. The tests also count on a project's id being its name, as when the stored order of ids
 * is compared with the names.
 */
const [first, second, third, fourth] = ['样板间', '别墅', '公寓', '民宿'].map(projectOf) as [
  ProjectRecord,
  ProjectRecord,
  ProjectRecord,
  ProjectRecord,
];
/**
 * Ends in the id of the account that `beforeEach` signs in.
 */
const STORED = 'vd_project_tabs_v1:u1';

/** What the main process answers instead of what it does, by request. */
let answers: Record<string, unknown> = {};

const shown = () => nodes.map(({ id }) => id);
/**
 * Finds by a part of the text and takes the first match, so a name that is contained in another
 * one would be ambiguous.
 */
const tab = (name: string) => {
  const found = [...document.querySelectorAll<HTMLElement>('[role=tab]')].find((tab) =>
    tab.textContent?.includes(name),
  );
  if (!found) throw new Error(`no tab ${name}`);
  return found;
};
/** The strip in words: the open project in brackets, an unsaved one with a star. */
const strip = () =>
  [...document.querySelectorAll('[role=tab]')]
    .map((tab) => {
      const name =
        tab.querySelector('.name')?.textContent + (tab.querySelector('[aria-label=有未保存更改]') ? '*' : '');
      return tab.ariaSelected === 'true' ? `[${name}]` : name;
    })
    .join(' ');
const dialog = () => document.querySelector<HTMLElement>('.modal-mask [role=dialog]');
/** Answers the question that comes up before `leaving` can end. */
const answering = async (button: string, leaving: Promise<boolean>) => {
  // Looks the button up afresh on each call, because the dialog may not be there yet. The whole
  // text of the button has to match.
  const found = () => [...(dialog()?.querySelectorAll('button') ?? [])].find((other) => other.textContent === button);
  // `leaving` is already under way here: the caller has started it to pass it in. Awaiting it
  // before the click would wait forever for the answer.
  await vi.waitFor(() => expect(found()).toBeDefined());
  found()?.click();
  return leaving;
};
const lastToast = () => document.querySelector('#toasts')?.lastElementChild?.textContent;
const press = (key: string, more: KeyboardEventInit = {}, target: EventTarget = window) =>
  target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }));
/**
 * Tells what was really written, whereas `shown` tells what the canvas holds. Undefined if nothing
 * is stored at the path.
 */
const onDisk = (project: ProjectRecord) => desktop.disk.get(project.path)?.nodes.map(({ id }) => id);

function edit(id: string): void {
  putCard(id);
  afterMutation();
}

beforeEach(async () => {
  // A test may have left answers that refuse or hold up saving, and signing out would run into
  // them. They are dropped first.
  desktop.before = () => {};
  await leaveApp();
  localStorage.clear();
  answers = {
    'account:login': { ok: true, account: { id: 'u1', email: 'a@b.c', name: '主理人' } },
    'project:list': [],
  };
  // Looks into `answers` at the time of each request, so tests can add or delete entries later. A
  // name without an entry gives undefined, and the test storage then does the work itself.
  desktop.before = (name) => answers[name];
  for (const { path, name } of [first, second, third, fourth]) desktop.disk.set(path, canvasOf([card(name)]));
  await signIn({});
  show('screen-app');
  // Drops the requests made while signing in, so that a test which counts or searches them finds
  // its own.
  desktop.asked.length = 0;
});

test('each project has its tab; the open one is saved before another takes its place, or stays', async () => {
  await openProject(first);
  edit('new');
  expect(strip()).toBe('[样板间*]');
  expect(unsavedProjects()).toEqual(['样板间']);

  // Makes every save fail until the entry is deleted further down. The three refusals that follow
  // all start from the same unsaved card.
  answers['canvas:saveDiff'] = { ok: false, msg: '磁盘已满' };
  expect(await answering('取消', openProject(second))).toBe(false);
  expect(lastToast()).toBe('当前项目保存失败，已取消切换');
  expect(await answering('取消', closeProjectTab(first.id))).toBe(false);
  expect(lastToast()).toBe('项目保存失败，已取消关闭');
  expect(await answering('取消', leaveApp())).toBe(false);
  // The refused switch has still given the second project its tab, which is what the click below
  // needs.
  expect(strip()).toBe('[样板间*] 别墅');
  expect(shown()).toEqual(['样板间', 'new']);

  // From here saving works again, so the click writes 'new' to the first project before the second
  // one appears, and the star goes.
  delete answers['canvas:saveDiff'];
  tab('别墅').click();
  await vi.waitFor(() => expect(shown()).toEqual(['别墅']));
  expect(strip()).toBe('样板间 [别墅]');
  expect(onDisk(first)).toEqual(['样板间', 'new']);
});

test('a project that can no longer be saved is left once the user gives up its changes, and only then', async () => {
  const leave = [
    () => openProject(second),
    () => activateProjectTab(second.id),
    () => closeProjectTab(first.id),
    () => leaveApp(),
  ];
  // The second project needs a tab before the loop: one way of leaving activates it by id, and
  // closing the first one has to have a neighbour to show.
  await openProject(second);
  for (const [turn, run] of leave.entries()) {
    // The refusal of the turn before must go first, and comes back only after the first project is
    // open.
    delete answers['canvas:saveDiff'];
    await openProject(first);
    answers['canvas:saveDiff'] = { ok: false, msg: '项目文件夹已被移动、删除或替换' };
    edit(`lost ${turn}`);
    expect(await answering('放弃更改', run())).toBe(true);
    expect(unsavedProjects()).toEqual([]);
    // Signing out, the last way in the list, empties the canvas; the other three end on the second
    // project.
    expect(shown()).toEqual(run === leave[3] ? [] : ['别墅']);
    expect(onDisk(first)).toEqual(['样板间']);
  }
});

test('a save that hangs lets the user stay or go, and goes on by itself when it ends', async () => {
  const late = async (switching: Promise<boolean>, step: () => unknown) => {
    // Five seconds of fake time bring up the question about the slow save. The real clock is back
    // before anything is clicked.
    await vi.advanceTimersByTimeAsync(5000);
    vi.useRealTimers();
    expect(dialog()?.textContent).toContain('「样板间」还在保存');
    await step();
    return switching;
  };
  // The user stays, gives up the changes, or does nothing. The empty button stands for the last
  // case, where the gate opens and the save ends by itself.
  for (const [button, left] of [
    ['留在当前项目', false],
    ['放弃更改', true],
    ['', true],
  ] as const) {
    const writing = gate();
    desktop.before = (name) => answers[name];
    await openProject(first);
    edit(`before ${button}`);
    // Holds up only saves to the first project's folder; all other requests are answered as usual.
    desktop.before = (name, path) => (name === 'canvas:saveDiff' && path === first.path ? writing.wait : answers[name]);
    vi.useFakeTimers();
    const switching = openProject(second);
    expect(await late(switching, () => (button ? answering(button, switching) : writing.open()))).toBe(left);
    expect([dialog(), shown().includes('别墅')]).toEqual([null, left]);
    // Where a button was clicked, the save is still waiting. It has to end here, or it would reach
    // into the next turn.
    writing.open();
  }
});

test('a project that cannot be read for long gives way to the next one that is asked for', async () => {
  desktop.before = (name, path) => (path === first.path ? new Promise(() => {}) : answers[name]);
  // Without this, a canvas kept from an earlier test could be shown without waiting for the read.
  forgetProjectState(first);
  vi.useFakeTimers();
  const opening = openProject(first);
  await vi.advanceTimersByTimeAsync(5000);
  expect(lastToast()).toBe('「样板间」还在读取，磁盘没有及时回应。可以先打开其他项目');
  const next = openProject(second);
  await vi.advanceTimersByTimeAsync(100);
  vi.useRealTimers();
  // The first opening ends with false as soon as the second takes over, though its read never
  // ends.
  expect(await Promise.all([opening, next])).toEqual([false, true]);
  expect(shown()).toEqual(['别墅']);
  // The read of this path stays pending for good. Later tests get the project under a new path,
  // which `beforeEach` fills.
  desktop.disk.delete(first.path);
  first.path += '-';
});

test('a project on a read-only disk can be looked at and left without a question', async () => {
  await openProject(first);
  // Only the view moves and no card changes. The save is refused below, yet the switch succeeds
  // without a dialog to answer.
  setView({ x: 50, y: 0, scale: 1 }, 0);
  answers['canvas:saveDiff'] = { ok: false, msg: '磁盘只读' };
  expect(await openProject(second)).toBe(true);
  expect(shown()).toEqual(['别墅']);
});

test('what changes while the last save is being written is saved as well, and so are pictures on their way', async () => {
  const [writing, importing] = [gate(), gate()];
  await openProject(first);
  edit('a');
  desktop.before = (name) => (name === 'canvas:saveDiff' ? writing.wait : answers[name]);
  const coming = importing.wait.then(() => edit('photo'));
  // Registers work in the open project that counts as unsaved. Its `save` ends only when the
  // picture has been put on the canvas, so the switch has to wait for it.
  void lasting({ scope: projectScope(), unsaved: true, save: () => coming.then(() => true) }, coming);
  const switching = openProject(second);
  // The write must have begun before 'b' is added; otherwise 'b' would simply be part of the first
  // save.
  await vi.waitFor(() => expect(desktop.asked.at(-1)).toBe('canvas:saveDiff'));
  edit('b');
  writing.open();
  importing.open();
  expect(await switching).toBe(true);
  expect(onDisk(first)).toEqual(['样板间', 'a', 'b', 'photo']);
  expect(strip()).toBe('样板间 [别墅]');
});

test('nothing switches, closes or signs out while a generation runs', async () => {
  await openProject(first);
  const end = beginWork({ scope: projectScope(), running: 1 });
  // The calls run one after the other, each awaited before the next. The refused switch leaves a
  // tab for the second project, which can be closed since the work belongs to the first.
  expect([await openProject(second), await closeProjectTab(first.id), await leaveApp()]).toEqual([false, false, false]);
  expect(lastToast()).toBe('当前项目还有生成任务运行中，完成后再切换');
  expect(strip()).toBe('[样板间] 别墅');
  expect(await closeProjectTab(second.id)).toBe(true);
  end();
});

test('closing shows the neighbour; after the last one nothing is left to change', async () => {
  for (const project of [first, second, third]) await openProject(project);
  // With the middle tab open, closing it shows the right neighbour. The next close is at the end
  // of the strip and falls back to the left one.
  await activateProjectTab(second.id);
  edit('new');
  tab('别墅').querySelector('button')?.click();
  await vi.waitFor(() => expect(strip()).toBe('样板间 [公寓]'));
  expect(shown()).toEqual(['公寓']);
  expect(onDisk(second)).toEqual(['别墅', 'new']);
  press('w', { ctrlKey: true });
  await vi.waitFor(() => expect(strip()).toBe('[样板间]'));
  press('w', { metaKey: true });
  await vi.waitFor(() => expect(dialog()?.textContent).toContain('今天要做点什么？'));
  expect([strip(), shown(), projectScope()]).toEqual(['', [], null]);
  expect(JSON.parse(localStorage.getItem(STORED) ?? '')).toMatchObject({ tabs: [], activeTabId: null });
});

test('an account finds its tabs again, also when the page has lost them in a crash', async () => {
  for (const project of [first, second, third]) await openProject(project);
  await activateProjectTab(second.id);
  const stored = localStorage.getItem(STORED) ?? '';
  // The same tabs cut down to one, with a very low `storedAt`. All three are expected back, so
  // this entry must not win over the fuller state.
  const earlier = { ...JSON.parse(stored), tabs: [first], storedAt: 1 };
  // Of these entries only the third project is usable: one has an empty path and one is a number.
  // No tab has the active id, and the one that is left opens.
  const foreign = { tabs: [third, { ...first, path: '' }, 7], activeTabId: 'nobody' };
  for (const [entry, expected] of [
    [stored, '样板间 [别墅] 公寓'],
    ['', '样板间 [别墅] 公寓'],
    [JSON.stringify(earlier), '样板间 [别墅] 公寓'],
    [JSON.stringify(foreign), '[公寓]'],
  ] as const) {
    await leaveApp();
    expect([strip(), shown()]).toEqual(['', []]);
    // The entry is put in place between signing out and signing in, so that it is what the next
    // start finds.
    if (entry) localStorage.setItem(STORED, entry);
    else localStorage.removeItem(STORED);
    await signIn({});
    await enterApp();
    await vi.waitFor(() => expect(strip()).toBe(expected));
  }
  await leaveApp();
  // Another account on the same page must not see the tabs of the first; it gets the welcome
  // dialog instead.
  answers['account:login'] = { ok: true, account: { id: 'u2', email: 'b@b.c', name: '助理' } };
  await signIn({});
  await enterApp();
  expect([strip(), shown(), dialog() !== null]).toEqual(['', [], true]);
});

test('whoever hears that a project has closed knows whether the user has closed the last one, or only signs out', async () => {
  const left: number[] = [];
  // Counts the tabs at the moment of the event. Signing out still has its tab in the list and
  // gives 1; closing the last one has already removed it and gives 0.
  const note = () => left.push(tabList().projectTabs.length);
  addEventListener('project-closed', note);
  onTestFinished(() => removeEventListener('project-closed', note));
  await openProject(first);
  await leaveApp();
  await signIn({});
  await openProject(first);
  await closeProjectTab(first.id);
  expect(left).toEqual([1, 0]);
});

test('a copy of the open project is another canvas; a moved one keeps its own, unsaved changes included', async () => {
  // Keeps the id and changes only the folder. Since no two tabs share an id, the copy takes over
  // the tab of the first project.
  const copy = { ...first, path: '/projects/副本' };
  desktop.disk.set(copy.path, canvasOf([card('copied')]));
  await openProject(first);
  edit('new');
  expect(await openProject(copy)).toBe(true);
  expect([strip(), shown(), onDisk(first)]).toEqual(['[样板间]', ['copied'], ['样板间', 'new']]);

  const moved = { ...first, path: '/projects/移动' };
  // It is an older copy at that.
  desktop.disk.set(moved.path, canvasOf([card('older')]));
  // The old folder now answers as one that holds no such project. That is what sets a move apart
  // from a copy, whose original still answers.
  desktop.before = (name, path) =>
    path === copy.path ? { ok: false, source: 'none', projectId: 'a new project' } : answers[name];
  edit('newer');
  expect(await openProject(moved)).toBe(true);
  expect([strip(), shown(), onDisk(moved)]).toEqual(['[样板间]', ['copied', 'newer'], ['copied', 'newer']]);

  // The folder has been deleted, and a new project made in its place.
  desktop.disk.set(moved.path, canvasOf([]));
  answers['canvas:saveDiff'] = { ok: false, msg: '项目文件夹已被移动、删除或替换' };
  edit('lost');
  // A different id in the same folder. It replaces the old tab, as no two tabs share a folder, so
  // the unsaved changes have to be given up first.
  const another = { ...moved, id: 'another', name: '新样板间' };
  expect(await answering('取消', openProject(another))).toBe(false);
  expect([unsavedProjects(), shown()]).toEqual([['样板间'], ['copied', 'newer', 'lost']]);
  expect(await answering('放弃更改', openProject(another))).toBe(true);
  expect([strip(), shown(), onDisk(another)]).toEqual(['[新样板间]', [], []]);
});

test('a moved project brings its whole canvas to an older copy, also where another computer’s work was still to be shown', async () => {
  await openProject(first);
  // The work starts now, and the function that ends it runs after the test. Meanwhile the card
  // 'theirs' is announced but not put on the canvas.
  onTestFinished(beginWork({ scope: projectScope(), running: 1 }));
  desktop.disk.set(first.path, canvasOf([card('样板间'), card('theirs')]));
  // Coming back to the window makes the app look at the disk again.
  dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(lastToast()).toContain('项目已在别处更改'));
  const moved = { ...first, path: '/projects/本机' };
  desktop.disk.set(moved.path, canvasOf([card('older')]));
  desktop.before = (name, path) =>
    path === first.path ? { ok: false, source: 'error', msg: '磁盘已断开' } : answers[name];
  edit('new');
  // Succeeds although work is running: the project stays the same and only its folder changes.
  expect(await openProject(moved)).toBe(true);
  expect([shown(), onDisk(moved)]).toEqual([
    ['样板间', 'new'],
    ['样板间', 'new'],
  ]);
  // It may also be their folder that was moved, with what is not on this canvas.
  expect(document.querySelector('#toasts')?.textContent).toContain('别处的内容可以在“版本历史”中恢复');
});

test('a backup opens as it is, though the drive with the open project is away', async () => {
  const backup = { ...first, path: '/backups/样板间-备份' };
  desktop.disk.set(backup.path, canvasOf([card('kept')]));
  await openProject(first);
  edit('unsaved');
  desktop.before = (name, path) => {
    // Only the backup's folder is reported as a backup; every other request for the first
    // project's folder fails as if the drive were gone.
    if (name === 'project:isBackup') return path === backup.path;
    return path === first.path ? { ok: false, source: 'error', msg: '磁盘已断开' } : answers[name];
  };
  expect(await answering('取消', openProject(backup))).toBe(false);
  expect([strip(), shown()]).toEqual(['[样板间*]', ['样板间', 'unsaved']]);
  // The refused backup has neither added a tab nor replaced the record of the open project.
  expect(tabList().projectTabs).toEqual([tabList().currentProject]);
  expect(await answering('放弃更改', openProject(backup))).toBe(true);
  expect([strip(), shown(), onDisk(backup)]).toEqual(['[样板间]', ['kept'], ['kept']]);
});

test('switches run one after the other; what still loads holds up neither closing nor signing out', async () => {
  const reading = gate();
  desktop.before = (name, path) => (name === 'canvas:load' && path === first.path ? reading.wait : answers[name]);
  // Both start without waiting. The second has to queue behind the first, whose read is held at
  // the gate.
  const both = [openProject(first), openProject(second)];
  await vi.waitFor(() => expect(tab('样板间').ariaBusy).toBe('true'));
  expect(shown()).toEqual([]);
  reading.open();
  expect(await Promise.all(both)).toEqual([true, true]);
  expect(shown()).toEqual(['别墅']);

  for (const leave of [() => closeProjectTab(third.id), leaveApp]) {
    // Nothing asked of the third project's folder ever gets an answer, so its opening can end only
    // by being given up.
    desktop.before = (name, path) => (path === third.path ? new Promise(() => {}) : answers[name]);
    forgetProjectState(third);
    const opening = openProject(third);
    await vi.waitFor(() => expect(strip()).toContain('[公寓]'));
    expect(await leave()).toBe(true);
    expect(await opening).toBe(false);
    desktop.disk.delete(third.path);
    // The old path has requests that never end, so the next turn and later tests use a fresh one,
    // stored empty below.
    third.path += '-';
    desktop.disk.set(third.path, canvasOf([]));
  }
  expect(strip()).toBe('');
});

test('a project that cannot be loaded lets the user go on to another at once', async () => {
  answers['canvas:load'] = { ok: false, state: null, source: 'error', msg: '画布存档无法读取' };
  expect(await openProject(first)).toBe(false);
  expect(unsavedProjects()).toEqual([]);
  delete answers['canvas:load'];
  expect(await openProject(second)).toBe(true);
  expect(shown()).toEqual(['别墅']);
  // The failed project has kept its tab, and a click reads it again now that the answer is gone.
  tab('样板间').click();
  await vi.waitFor(() => expect(shown()).toEqual(['样板间']));
});

test('the strip by keyboard, and in the order that the user drags it into', async () => {
  for (const project of [first, second, third, fourth]) await openProject(project);
  press('Tab', { ctrlKey: true });
  await vi.waitFor(() => expect(strip()).toBe('[样板间] 别墅 公寓 民宿'));
  press('Tab', { ctrlKey: true, shiftKey: true });
  await vi.waitFor(() => expect(strip()).toBe('样板间 别墅 公寓 [民宿]'));
  const { before } = desktop;
  const reading = gate();
  desktop.before = (name, path) => (path === first.path ? reading.wait : before(name, path));
  forgetProjectState(first);
  // Four presses around a slow project end where they have begun.
  for (let time = 1; time <= 4; time += 1) {
    press('Tab', { ctrlKey: true });
    // Gives each press time to be taken up before the next. From the fourth tab the wanted index
    // goes 0, 1, 2, 3, although the first project is still being read.
    await new Promise((resolve) => setTimeout(resolve));
  }
  reading.open();
  await vi.waitFor(() => expect([strip(), shown()]).toEqual(['样板间 别墅 公寓 [民宿]', ['民宿']]));
  tab('民宿').focus();
  // The arrow moves only the focus; the project opens with Enter.
  press('ArrowLeft', {}, tab('民宿'));
  expect(document.activeElement).toBe(tab('公寓'));
  press('Enter', {}, tab('公寓'));
  await vi.waitFor(() => expect(strip()).toBe('样板间 别墅 [公寓] 民宿'));

  const drag = async (from: string, to: string) => {
    // Each event carries a new `DataTransfer`, so the drop can work only from what the strip
    // itself remembers of the drag.
    const send = (type: string, name: string) =>
      tab(name).dispatchEvent(
        new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer: new DataTransfer() }),
      );
    send('dragstart', from);
    // The strip notes the dragged tab in a timeout after `dragstart`. A `dragover` sent before
    // that would be ignored.
    await vi.waitFor(() => expect(tab(from).className).toContain('dragged'));
    send('dragover', to);
    send('drop', to);
    send('dragend', from);
  };
  // The target is at index 2. Without the dragged tab the rest is 别墅 公寓 民宿, and inserting at 2
  // puts it behind the target. Dragging leftwards, as below, puts it in front.
  await drag('样板间', '公寓');
  expect(strip()).toBe('别墅 [公寓] 样板间 民宿');
  await drag('民宿', '公寓');
  expect(strip()).toBe('别墅 民宿 [公寓] 样板间');
  expect(JSON.parse(localStorage.getItem(STORED) ?? '').tabs.map(({ id }: ProjectRecord) => id)).toEqual([
    '别墅',
    '民宿',
    '公寓',
    '样板间',
  ]);
});

test('renaming keeps the dialog open until the name is taken', async () => {
  const renamed = vi.fn();
  // The second value tells whether the event carries the very record that the open project holds,
  // not just an equal one.
  addEventListener('project-renamed', ({ detail }) => renamed(detail.name, detail === projectScope()?.project));
  const wanted = async (name: string) => {
    const field = dialog()?.querySelector('input');
    if (field) field.value = name;
    dialog()?.querySelector<HTMLElement>('.primary')?.click();
  };
  await openProject(first);
  await openProject(second);
  press('F2', {}, tab('样板间'));
  expect(dialog()?.querySelector('input')?.value).toBe('样板间');
  press('Escape');
  expect(dialog()).toBeNull();

  press('F2');
  // Trimmed, this is the name the project already has, so the dialog closes without a request.
  await wanted(' 别墅 ');
  await vi.waitFor(() => expect(dialog()).toBeNull());
  expect(desktop.asked).not.toContain('project:rename');
  tab('别墅').dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  await wanted(' ');
  expect(dialog()?.textContent).toContain('项目名称不能为空');
  answers['project:rename'] = { ok: false, msg: '已有同名项目，请换一个名称' };
  await wanted('样板间');
  await vi.waitFor(() => expect(dialog()?.textContent).toContain('已有同名项目'));
  // The answer replaces the refusal while the dialog is still open, so the same dialog can try
  // again.
  answers['project:rename'] = { ok: true, project: { ...second, name: '湖畔别墅' } };
  await wanted('湖畔别墅');
  await vi.waitFor(() => expect(dialog()).toBeNull());
  expect(strip()).toBe('样板间 [湖畔别墅]');
  expect(lastToast()).toBe('项目已重命名为“湖畔别墅”');
  expect(renamed.mock.calls).toEqual([['湖畔别墅', true]]);
});

test('a project that was read ahead shows its canvas before anything is read', async () => {
  await openProject(first, { activate: false });
  await openProject(second);
  // One read for the project that was only read ahead and one for the open one. Both must have
  // been asked for before reads are held up.
  await vi.waitFor(() => expect(desktop.asked.filter((name) => name === 'canvas:load')).toHaveLength(2));
  const reading = gate();
  desktop.before = (name) => (name === 'canvas:load' ? reading.wait : answers[name]);
  expect(await activateProjectTab(first.id)).toBe(true);
  expect(shown()).toEqual(['样板间']);
  reading.open();
});

test('tabs fade out at an edge only while the strip goes on beyond it', async () => {
  const tabs = document.getElementById('project-tabs');
  if (!tabs) throw new Error('there is no strip');
  // Makes the strip narrow enough for four tabs to overflow and one to fit, whatever the style
  // sheet says of its width.
  Object.assign(tabs.style, { display: 'flex', width: 'fit-content', maxWidth: '160px', overflowX: 'auto' });
  const fades = () => ['left', 'right'].map((side) => getComputedStyle(tabs).getPropertyValue(`--fade-${side}`));
  for (const project of [first, second, third, fourth]) await openProject(project);
  // The last tab is open and scrolled into view, so tabs are hidden only on the left.
  await vi.waitFor(() => expect(fades()).toEqual(['40px', '0px']));
  for (const { id } of [fourth, third, second]) await closeProjectTab(id);
  await vi.waitFor(() => expect(fades()).toEqual(['0px', '0px']));
  // The strip outlives the test, so its inline styles are taken off again.
  tabs.removeAttribute('style');
});
