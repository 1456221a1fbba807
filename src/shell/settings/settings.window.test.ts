/*
 * Runs the settings dialog in a real browser page, with the real markup and styles and a test
 * desktop that gives the answers. The shell is started and signed in once, and the tests then
 * share storage, registered pages and the page seen last, so some of them rely on what earlier
 * ones left behind. They press buttons or keys and look at marks, toasts, storage and focus.
 */
import '../../page/styles/index.css';
import { html } from 'lit-html';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import markup from '../../page/index.html?raw';
import { OFFICIAL_AVATARS, startAvatars } from '../avatars';
import { startChrome } from '../chrome/start-chrome';
import { enterApp } from '../entering';
import { startKeyboard } from '../keys/keyboard';
import { isShown, part } from '../page-elements';
import { signIn } from '../session';
import { startAgreement } from '../start-screens/agreement';
import { openTestDesktop, type TestDesktop } from '../test-desktop';
import { registerAboutRow } from './about-page';
import { closeSettings, openSettings, registerSettingsPage } from './pages';
import { registerShortcut } from './shortcuts';
import { startSettings } from './start-settings';

/**
 * The name holds markup on purpose: the account page has to show it as plain text, tags included.
 */
const ACCOUNT = { id: 'a1', name: '<b>林一</b>', email: 'lin@example.com' };

let desktop: TestDesktop;
/**
 * Nothing is really played; the stub resolves at once and counts the calls.
 */
const played = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();

beforeAll(async () => {
  localStorage.clear();
  desktop = openTestDesktop({ 'account:login': { ok: true, account: ACCOUNT }, 'account:saveAvatar': true });
  // Scripts put in through innerHTML do not run, so the parts of the shell are started by hand
  // below.
  document.body.innerHTML = new DOMParser().parseFromString(markup, 'text/html').body.innerHTML;
  startKeyboard();
  startAgreement();
  startAvatars();
  startChrome();
  startSettings();
  registerShortcut({ section: 'projects', action: '切换项目标签', keys: html`<kbd>Ctrl</kbd>+<kbd>Tab</kbd>` });
  await signIn({ email: ACCOUNT.email, password: 'secret-1' });
  await enterApp();
});

// Toasts outlive a test, so they are cleared for `texts('.toast')` to list those of the current
// test alone.
beforeEach(() => part('toasts', HTMLElement).replaceChildren());
afterEach(closeSettings);

const texts = (selector: string) => [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const focused = () => document.activeElement?.textContent;
/**
 * Finds a button by the label of its group and its own text, as `choiceOf` writes them; a wrong
 * name presses nothing, and the expectation after it fails.
 */
const press = (name: string, label: string) =>
  [...document.querySelectorAll<HTMLElement>(`#set-body [aria-label="${name}"] button`)]
    .find(({ textContent }) => textContent === label)
    ?.click();

// The rows run in order on the same storage: the sound is switched off first, so that switching it
// on is a real change. The theme expects no toast because its choice shows none.
test.each<[name: string, label: string, toast: string[], stored: [key: string, value: string | null]]>([
  ['主题', '浅色', [], ['vd_theme', 'light']],
  ['启动音效', '关闭', ['启动音效已关闭'], ['vd_splash_sound', 'off']],
  ['启动音效', '开启', ['启动音效已开启'], ['vd_splash_sound', 'on']],
  ['血缘线样式', '直线', ['血缘线样式已更新'], ['vd_linestyle', 'straight']],
  ['画布工具栏', '下', ['工具栏位置已更新'], ['vd_rail_pos', 'bottom']],
])('%s: %s is marked and kept', (name, label, toast, [key, value]) => {
  openSettings('interface');
  press(name, label);
  expect(texts(`[aria-label="${name}"] .on`)).toEqual([label]);
  expect([texts('.toast'), localStorage.getItem(key)]).toEqual([toast, value]);
});

test('where the page’s storage is full, choices count until the end', () => {
  // With `setItem` throwing, `remember` falls back to its map, which `remembered` asks before the
  // storage.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  openSettings('interface');
  // Each choice differs from what the rows above have stored. The storage still says 'straight',
  // for example, so a mark on 贝塞尔 can only come from memory.
  for (const [name, label] of [
    ['启动音效', '关闭'],
    ['血缘线样式', '贝塞尔'],
    ['画布工具栏', '右'],
  ] as const) {
    press(name, label);
    expect(texts(`[aria-label="${name}"] .on`)).toEqual([label]);
  }
  full.mockRestore();
});

test('the start-up sound can be heard while it is switched off, and the grid stays', () => {
  openSettings('interface');
  press('启动音效', '关闭');
  // Drops earlier plays, such as the one from switching the sound on, so that the preview alone is
  // counted.
  played.mockClear();
  // The child selector meets the preview button only; the buttons for on and off lie one level
  // deeper.
  document.querySelector<HTMLElement>('.setting-controls > .button')?.click();
  expect(played).toHaveBeenCalledOnce();
  press('画布网格', '无网格');
  expect([texts('[aria-label="画布网格"] .on'), texts('.toast').at(-1)]).toEqual([['点阵'], '将在后续里程碑解锁']);
});

test('a portrait becomes the picture of the account wherever it shows, unless it cannot be stored', async () => {
  openSettings('account');
  expect(texts('.account-head h2')).toEqual([ACCOUNT.name]);
  // Looks the portraits up anew on each call, counting from 0.
  const portrait = (place: number) => document.querySelectorAll<HTMLElement>('.official-avatar-option')[place];
  const pictures = () => [...document.querySelectorAll<HTMLImageElement>('#tb-user img, .account-head img')];
  portrait(2)?.click();
  await vi.waitFor(() => expect(texts('.toast')).toEqual(['已更换为丸子头长辈头像']));
  // Two pictures are expected, one in the user button and one on the open page, which redraws
  // itself when the picture changes.
  expect(pictures().map(({ src }) => src)).toEqual([OFFICIAL_AVATARS[2]?.dataURL, OFFICIAL_AVATARS[2]?.dataURL]);

  // From here on the desktop refuses to store, so portrait 3 must bring an error while the mark
  // and the picture stay with portrait 2.
  desktop.answers['account:saveAvatar'] = false;
  portrait(3)?.click();
  await vi.waitFor(() => expect(texts('.toast.err')).toEqual(['头像保存失败']));
  expect(portrait(2)?.className).toContain('on');
  expect(pictures()[0]?.src).toBe(OFFICIAL_AVATARS[2]?.dataURL);
});

test('with the keyboard alone: from the menu through the pages to the agreement and back', async () => {
  registerAboutRow((row) => row.append('检查更新'));
  const avatar = part('tb-user', HTMLElement);
  avatar.focus();
  // Opens the menu, goes to its last entry and chooses it. No page is named there, so the dialog
  // shows the one the test before left open, and focus goes to that page's button.
  await userEvent.keyboard('{Enter}{End}{Enter}');
  expect(focused()).toBe('账号');
  await userEvent.keyboard('{End}{Enter}');
  // The first div is the head with the application's name, the second the row registered above.
  expect([focused(), texts('#set-body > div')[1]]).toEqual(['关于', '检查更新']);

  await userEvent.keyboard('{Tab}{Enter}');
  expect([isShown('screen-eula'), document.activeElement?.id]).toEqual([true, 'eula-body']);
  // Escape leaves the agreement open: two tabs later its close button has the focus.
  await userEvent.keyboard('{Escape}{Tab}{Tab}');
  expect(focused()).toBe('关 闭');
  await userEvent.keyboard('{Enter}');
  // Closing it gives the focus back to the button that opened it, with the settings still there.
  expect([isShown('screen-eula'), focused()]).toEqual([false, '查看']);
  await userEvent.keyboard('{Escape}');
  expect([document.querySelector('#settings-mask'), document.activeElement]).toEqual([null, avatar]);
});

test('a page learns that it is left, while it is still there, whichever way', async () => {
  // The expectation inside runs at the moment of leaving and throws if the page's body has already
  // been emptied or replaced.
  const left = vi.fn(() => expect(texts('#set-body')).toEqual(['密钥']));
  registerSettingsPage({ id: 'engine', section: 'user', label: '引擎', render: (body) => body.append('密钥'), left });
  // Opening the same page again counts as leaving it too, because each showing gets a new body.
  const ways = [
    () => openSettings('about'),
    () => openSettings('engine'),
    closeSettings,
    () => userEvent.keyboard('{Escape}'),
    () => part('settings-mask', HTMLElement).dispatchEvent(new MouseEvent('mousedown')),
  ];
  for (const [count, leave] of ways.entries()) {
    openSettings('engine');
    // Cleared after opening, not before: the second way ends with the page still open, so opening
    // it again for the third calls `left` once more.
    left.mockClear();
    await leave();
    // Counts only calls that returned, so an expectation that failed inside `left` shows up here.
    expect(left, `way ${count}`).toHaveReturnedTimes(1);
  }
  // The page was already left when the dialog closed, so opening another one must not call `left`
  // a second time.
  openSettings('about');
  expect(left).toHaveBeenCalledOnce();
});

test('the sheet lists the rows of the settings page, and ? closes it again', async () => {
  openSettings('shortcuts');
  const rows = texts('.shortcuts tr');
  // The help row was registered first but comes last, since rows follow the order of the sections,
  // where 'projects' stands before 'help'.
  expect(rows).toEqual(['切换项目标签Ctrl+Tab', '快捷键速查?']);
  closeSettings();
  part('um-help', HTMLElement).click();
  expect(texts('#help-mask tr')).toEqual(rows);
  // The open sheet brings a command of its own with the same keys as 'help', and that one closes
  // it.
  await userEvent.keyboard('?');
  expect(document.querySelector('#help-mask')).toBeNull();
});
