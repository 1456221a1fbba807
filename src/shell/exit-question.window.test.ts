/*
 * Drives the exit question in a real browser page: a close request sent through the test desktop,
 * or a call of `askToLeave`, then clicks on the buttons it draws. What reached the main process is
 * read from `desktop.heard`. One saver and one piece of work are registered for the whole run and
 * read the variables below, so a test sets its scene by assigning them. The tested module keeps
 * its own state between tests: the last test ends with the application leaving, after which a
 * close request asks nothing, so it has to stay last.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { askToLeave, startExitQuestion } from './exit-question';
import { startKeyboard } from './keys/keyboard';
import { isCanvasCovered } from './keys/layers';
import { beginWork, registerCanvasSaver } from './lasting-work';
import { openTestDesktop, type TestDesktop } from './test-desktop';

let desktop: TestDesktop;
let unsaved: string[];
let failure: Error | null;
let running: number;
let lost: string;
let save: () => Promise<boolean>;

beforeAll(() => {
  desktop = openTestDesktop({ 'window:force-close': true });
  startKeyboard();
  startExitQuestion();
  registerCanvasSaver({
    unsaved() {
      // Stands for a canvas that cannot even tell what is unsaved, so the check fails before a
      // question is drawn.
      if (failure) throw failure;
      return unsaved;
    },
    // Looked up when called: `save` gets its first value in `beforeEach`, after this registration,
    // and tests replace it midway.
    save: () => save(),
  });
  beginWork({
    scope: null,
    // A getter, since a plain property would keep the value from the moment of registration.
    get running() {
      return running;
    },
    get lost() {
      return lost;
    },
  });
});

beforeEach(() => {
  // This clears the elements a test left behind, but not the dialog the tested module still
  // remembers; `afterEach` sees to that one.
  document.body.innerHTML = '<div id="toasts"></div>';
  desktop.heard.length = 0;
  unsaved = [];
  failure = null;
  running = 0;
  lost = '';
  save = async () => true;
});

// An unanswered question would swallow the next test's request: `showExitConfirm` would find its
// mask, focus it and answer false.
afterEach(() => button('取消')?.click());

const question = () => document.getElementById('exit-confirm-mask');
/**
 * Takes in the whole page, not just the dialog, which is why the last test, with a canvas button
 * of its own, looks for labels with `toContain`.
 */
const buttons = () => [...document.querySelectorAll('button')];
const labels = () => buttons().map((each) => each.textContent?.trim());
const button = (label: string) => buttons().find((each) => each.textContent?.trim() === label);
const isClosed = () => desktop.heard.some(([name]) => name === 'window:force-close');

test('with nothing to ask about the window saves and closes, and waits for no disk that hangs', async () => {
  for (const saving of [
    async () => true,
    () => Promise.reject(new Error('磁盘已满')),
    () => new Promise<boolean>(() => {}),
  ]) {
    save = vi.fn(saving);
    // Without this, the close heard in the previous pass would satisfy the wait below at once.
    desktop.heard.length = 0;
    desktop.send('window:close-request');
    await vi.waitFor(() => expect(isClosed()).toBe(true));
    expect(save).toHaveBeenCalledTimes(1);
    expect(question()).toBeNull();
  }
});

test.each([
  {
    unsaved: [],
    running: 1,
    title: '还有任务正在运行',
    says: '还有 1 个生成任务正在运行。退出会中断任务，未完成结果可能丢失。',
    offers: ['取消', '仍然退出'],
  },
  {
    unsaved: ['样板间', '<b>'],
    running: 2,
    title: '还有任务正在运行',
    says: '样板间、<b>',
    offers: ['取消', '不保存退出', '保存当前进度并退出'],
  },
  {
    unsaved: ['样板间', '样板间', ''],
    running: 0,
    title: '退出岚筑 VIRDA Studio？',
    says: '以下项目还有未保存的更改。',
    offers: ['取消', '不保存退出', '保存并退出'],
  },
  {
    unsaved: [],
    running: 0,
    lost: '选好的区域不会保留。',
    title: '退出岚筑 VIRDA Studio？',
    says: '选好的区域不会保留。',
    offers: ['取消', '仍然退出'],
  },
])('$running running tasks, the unsaved projects $unsaved and the loss of $lost offer $offers', async (state) => {
  // Rows without `lost` fall back to an empty string. The parentheses keep the leading brace from
  // opening a block.
  ({ unsaved, running, lost = '' } = state);
  desktop.send('window:close-request');
  // No wait is needed: the request runs up to the opened dialog before anything is awaited.
  expect(question()?.querySelector('h2')?.textContent).toBe(state.title);
  expect(question()?.textContent).toContain(state.says);
  expect(labels()).toEqual(state.offers);
  expect(desktop.heard.at(-1)).toEqual(['window:show', undefined]);

  // The second request finds the question open: it brings the window forward, focuses the cancel
  // button and stays, so there is still one mask.
  desktop.send('window:close-request');
  expect(document.querySelectorAll('.modal-mask')).toHaveLength(1);
  await vi.waitFor(() => expect(document.activeElement).toBe(button('取消')));
  await userEvent.keyboard('{Escape}');
  expect(question()).toBeNull();
  expect(isClosed()).toBe(false);
});

test('the window closes only after the save has ended well', async () => {
  unsaved = ['样板间'];
  save = async () => false;
  desktop.send('window:close-request');
  button('保存并退出')?.click();
  // The failed save leaves the same dialog open with its buttons enabled again, so the next
  // attempt starts from there.
  await vi.waitFor(() => expect(question()?.textContent).toContain('项目保存失败，已取消退出。'));
  expect(isClosed()).toBe(false);

  let finish = (_saved: boolean) => {};
  const saves = vi.fn(() => new Promise<boolean>((done) => (finish = done)));
  save = saves;
  button('保存并退出')?.click();
  // Ignored while the save runs; otherwise the window would close before `finish` is called.
  button('不保存退出')?.click();
  expect(question()?.textContent).toContain('正在保存…');
  expect(buttons().every((each) => each.disabled)).toBe(true);
  expect(isClosed()).toBe(false);
  unsaved = [];
  finish(true);
  await vi.waitFor(() => expect(isClosed()).toBe(true));
  expect(saves).toHaveBeenCalledTimes(1);
});

test('on a drive that does not answer the window stays free: to wait, to cancel, or to leave without saving', async () => {
  unsaved = ['样板间'];
  let finish = (_saved: boolean) => {};
  save = () => new Promise<boolean>((done) => (finish = done));
  const saveLate = async () => {
    // The fake clock must be in place before the click, which starts the patience timer. Real time
    // returns afterwards for the waits that follow.
    vi.useFakeTimers();
    desktop.send('window:close-request');
    button('保存并退出')?.click();
    await vi.advanceTimersByTimeAsync(5000);
    vi.useRealTimers();
    expect(question()?.textContent).toContain('保存还没有完成');
    expect(buttons().some((each) => each.disabled)).toBe(false);
  };
  await saveLate();
  button('取消')?.click();
  unsaved = [];
  // The save ends after the cancel. `leave` compares the dialog it was asked in with the current
  // one, now null, and so does not close the window.
  finish(true);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect([question(), isClosed()]).toEqual([null, false]);

  unsaved = ['样板间'];
  await saveLate();
  // The second save never ends, and leaving without saving does not wait for it.
  button('不保存退出')?.click();
  await vi.waitFor(() => expect(isClosed()).toBe(true));
});

test('a check that fails leaves the window open and says so', async () => {
  failure = new Error('画布没有回应');
  desktop.send('window:close-request');
  await vi.waitFor(() =>
    expect(document.querySelector('.toast.err')?.textContent).toBe('检查退出状态失败：画布没有回应'),
  );
  expect(isClosed()).toBe(false);
});

test('what ends the application in another way comes after the same question, and only when the designer leaves', async () => {
  document.body.insertAdjacentHTML('beforeend', '<main id="main"><button>画布</button></main>');
  const install = vi.fn(async () => false);
  unsaved = ['样板间'];
  const staying = askToLeave(install);
  await vi.waitFor(() => expect(labels()).toContain('保存并退出'));
  button('取消')?.click();
  expect([await staying, isCanvasCovered()]).toEqual([false, false]);
  expect(install).not.toHaveBeenCalled();

  save = async () => {
    unsaved = [];
    return true;
  };
  install.mockImplementation(async () => {
    // Checked while `then` runs: the work is saved and the question gone, but the page is still
    // held. A mismatch would reject `failing`.
    expect([unsaved, question(), isCanvasCovered()]).toEqual([[], null, true]);
    return false;
  });
  const failing = askToLeave(install);
  await vi.waitFor(() => expect(labels()).toContain('保存并退出'));
  button('保存并退出')?.click();
  expect([await failing, isCanvasCovered()]).toEqual([false, false]);
  expect(install).toHaveBeenCalledOnce();
  // Nothing is unsaved by now, so no question comes first. The error passes through to the caller,
  // and the page is released all the same.
  await expect(askToLeave(() => Promise.reject(new Error('安装未能启动')))).rejects.toThrow('安装未能启动');
  expect([isCanvasCovered(), isClosed()]).toEqual([false, false]);

  // It has begun, and hangs: the window closes without a further question.
  running = 1;
  const leaving = askToLeave(async () => true);
  await vi.waitFor(() => expect(labels()).toContain('仍然退出'));
  button('仍然退出')?.click();
  expect([await leaving, isCanvasCovered()]).toEqual([true, true]);
  // One task is still running, which would normally bring up the question; `isLeaving` skips it.
  desktop.send('window:close-request');
  await vi.waitFor(() => expect(isClosed()).toBe(true));
  expect(question()).toBeNull();
});
