/*
 * Walks the real page and stylesheet through the start, with a test desktop answering the
 * requests. Each test chooses the answers, calls `startShell` and lets faked time pass with
 * `reach` until the expected screen stands alone. The answers can be changed midway, because the
 * desktop looks them up at each request. What modules remember is not reset by replacing the
 * page's body, so later tests may meet it.
 */
import '../page/styles/index.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import page from '../page/index.html?raw';
import { onEnter, onLeave } from './entering';
import { isShown, part } from './page-elements';
import { account, signOut } from './session';
import { switchAccount } from './start-screens/sign-in';
import { startShell } from './start-shell';
import { openTestDesktop, type TestDesktop } from './test-desktop';

const LIN = { id: 'a1', email: 'lin@example.com', name: '主理人' };
const HEALTHY: TestDesktop['answers'] = {
  'eula:check': true,
  'eula:accept': true,
  'account:list': [LIN],
  'account:session': { ok: false },
  'account:login': { ok: true, account: LIN },
  'account:logout': true,
  'account:profile': null,
  'settings:read': { lastEmail: LIN.email },
};

beforeEach(() => {
  // Only these timers are faked: the 10-second limits and the splash pass at once, while scroll
  // events still come from the browser.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  localStorage.clear();
  localStorage.setItem('vd_splash_sound', 'off');
  document.body.innerHTML = new DOMParser().parseFromString(page, 'text/html').body.innerHTML;
});

afterEach(async () => {
  // The session is kept in a module and would outlive the body that the next test replaces.
  await signOut();
  vi.useRealTimers();
});

const SCREENS = ['screen-eula', 'screen-splash', 'screen-auth', 'screen-app'];
/**
 * Joins every visible screen, so two showing at once match no single name and fail the test.
 */
const shown = () => SCREENS.filter(isShown).join();
const text = (id: string) => part(id, HTMLElement).textContent;
const type = (id: string, value: string) => {
  part(id, HTMLInputElement).value = value;
};

/** Lets the page's time pass until it shows this screen. */
async function reach(screen: string): Promise<void> {
  // Small steps keep the splash, which lasts 3000 ms, from being skipped. The limit of 40 seconds
  // leaves room for several unanswered requests of 10 seconds each.
  for (let ms = 0; ms < 40_000 && shown() !== screen; ms += 250) await vi.advanceTimersByTimeAsync(250);
  expect(shown()).toBe(screen);
}

test('the first start goes through agreement, splash and registration into the app', async () => {
  const desktop = openTestDesktop({ ...HEALTHY, 'eula:check': false, 'account:list': [], 'settings:read': {} });
  startShell();
  await reach('screen-eula');

  const accept = part('btn-eula-ok', HTMLButtonElement);
  const body = part('eula-body', HTMLElement);
  const distance = body.scrollHeight - body.clientHeight;
  body.scrollTop = distance * 0.5;
  await vi.waitFor(() => expect(text('eula-hint')).toBe('请阅读协议（50%）'));
  expect(accept.disabled).toBe(true);
  body.scrollTop = distance;
  await vi.waitFor(() => expect(text('eula-hint')).toBe('感谢阅读'));
  // The first click takes the handler off the button before it waits, so the second finds none and
  // one request is heard.
  accept.click();
  accept.click();

  await reach('screen-splash');
  expect(text('splash-status')).toBe('正在准备画布…');
  // Three steps of 750 ms lead to the fourth text, still short of the 3000 ms at which the splash
  // may go.
  await vi.advanceTimersByTimeAsync(2250);
  expect(text('splash-status')).toBe('即将就绪…');
  expect(shown()).toBe('screen-splash');
  await reach('screen-auth');
  expect(desktop.heard.filter(([name]) => name === 'eula:accept')).toHaveLength(1);

  // There is no account to sign in to.
  expect(document.activeElement?.id).toBe('in-name');
  expect(isShown('f-name')).toBe(true);
  type('in-email', 'new@example.com');
  type('in-pass', '12345');
  // The refusal comes from this answer, not from a check in the page, so the same five characters
  // pass once the answer changes.
  desktop.answers['account:register'] = { ok: false, msg: '密码至少 6 位' };
  part('btn-auth-go', HTMLButtonElement).click();
  await vi.waitFor(() => expect(text('auth-err')).toBe('密码至少 6 位'));
  desktop.answers['account:register'] = { ok: true, account: LIN };
  part('btn-auth-go', HTMLButtonElement).click();
  await reach('screen-app');
  expect(desktop.heard).toContainEqual(['account:register', { email: 'new@example.com', password: '12345', name: '' }]);
  expect(part('in-pass', HTMLInputElement).value).toBe('');

  // The mode was never switched by hand, so it follows the account list: one account now turns
  // registering into signing in.
  desktop.answers['account:list'] = [LIN];
  await switchAccount();
  expect([shown(), text('btn-auth-go')]).toEqual(['screen-auth', '登 录']);
});

test('a remembered session goes from the splash into the app, and switching accounts leads back', async () => {
  const entered = vi.fn();
  // A follower that fails, placed first, must not keep the next one from being told.
  onEnter(() => Promise.reject(new Error('一个失败的跟随者')));
  onEnter(entered);
  openTestDesktop({ ...HEALTHY, 'account:session': { ok: true, account: LIN } });
  startShell();
  await reach('screen-app');
  await vi.waitFor(() => expect(entered).toHaveBeenCalledWith(LIN));

  // While a follower of leaving answers false, the app and the account stay as they are.
  let isSaved = false;
  onLeave(async () => isSaved);
  await switchAccount();
  expect([shown(), account()]).toEqual(['screen-app', LIN]);
  isSaved = true;
  await switchAccount();
  expect(shown()).toBe('screen-auth');
  expect(account()).toBeNull();
  expect(part('in-email', HTMLInputElement).value).toBe(LIN.email);
  expect(document.querySelector('#email-list option')).toMatchObject({ value: LIN.email, label: LIN.name });
});

/**
 * Neither succeeds nor fails, so only the time limit in `bootAnswer` ends the wait.
 */
const never = () => new Promise<never>(() => {});

// `first` is the screen that the start reaches before the sign-in. An unknown agreement state
// counts as not accepted and leads to the agreement; silent accounts and settings hold the splash
// back for 20 seconds.
test.each<[what: string, answers: TestDesktop['answers'], first: string]>([
  ['every request fails', { 'account:logout': true }, 'screen-eula'],
  ['nobody knows whether the agreement was accepted', { ...HEALTHY, 'eula:check': never }, 'screen-eula'],
  [
    'the accounts and settings do not come',
    { ...HEALTHY, 'account:list': never, 'settings:read': never },
    'screen-splash',
  ],
  ['the remembered session never comes', { ...HEALTHY, 'account:session': never }, 'screen-splash'],
])('the start reaches the sign-in when %s', async (_what, answers, first) => {
  openTestDesktop(answers);
  startShell();
  await reach(first);
  if (first === 'screen-eula') {
    // Enabled by hand, since reading to the end is tested elsewhere and only the way onwards
    // matters here.
    part('btn-eula-ok', HTMLButtonElement).disabled = false;
    part('btn-eula-ok', HTMLButtonElement).click();
  }
  await reach('screen-auth');
});

test('an agreement that shows whole can be accepted without scrolling', async () => {
  openTestDesktop({ ...HEALTHY, 'eula:check': false });
  // Lets the text take its full height, so nothing is left to scroll and no scroll event could
  // enable the button.
  part('eula-body', HTMLElement).style.flex = 'none';
  startShell();
  await vi.waitFor(() => expect(part('btn-eula-ok', HTMLButtonElement).disabled).toBe(false));
});

test('a second press while the first is on its way sends nothing', async () => {
  const desktop = openTestDesktop(HEALTHY);
  startShell();
  await reach('screen-auth');
  // Both clicks come before the answer can arrive, so the second meets the `submitting` flag.
  part('btn-auth-go', HTMLButtonElement).click();
  part('btn-auth-go', HTMLButtonElement).click();
  await reach('screen-app');
  expect(desktop.heard.filter(([name]) => name === 'account:login')).toHaveLength(1);
});

test('Enter submits from the password field only', async () => {
  const desktop = openTestDesktop({ ...HEALTHY, 'account:login': { ok: false, msg: '邮箱或密码不正确' } });
  startShell();
  await reach('screen-auth');
  part('in-email', HTMLInputElement).focus();
  await userEvent.keyboard('{Enter}');
  // The e-mail field has no key handler, so Enter there must not send anything.
  expect(desktop.heard.some(([name]) => name === 'account:login')).toBe(false);
  part('in-pass', HTMLInputElement).focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(text('auth-err')).toBe('邮箱或密码不正确'));
});
