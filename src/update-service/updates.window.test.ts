import '../page/styles/index.css';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { UpdateSnapshot } from '../contract/updates';
import { startKeyboard } from '../shell/keys/keyboard';
import { openLayer } from '../shell/keys/layers';
import { beginWork, registerCanvasSaver } from '../shell/lasting-work';
import { hide, isShown } from '../shell/page-elements';
import { openTestDesktop, type TestDesktop, toasts } from '../shell/test-desktop';
import { fillCheckRow } from './manual-checks';
import { startUpdates } from './start-updates';

const state = (more: Partial<UpdateSnapshot> = {}): UpdateSnapshot => ({
  phase: 'available',
  error: '',
  manualError: false,
  release: {
    version: '0.5.0',
    channel: 'beta',
    url: 'https://a.example/setup.exe',
    sha256: '',
    size: 157_286_400,
    notes: ['更快 <b>', '更稳'],
    highlights: [],
    banner: '',
    manualUrl: 'https://disk.example/',
    releaseDate: '2027-01-08',
    minVersion: '',
    force: false,
  },
  progress: { received: 0, total: 0, percent: 0 },
  lastCheck: 0,
  skippedVersion: '',
  lastInstallError: '',
  failedInstallVersion: '',
  downloadedVersion: '',
  currentVersion: '0.4.0',
  channel: 'beta',
  packaged: true,
  ...more,
});

let desktop: TestDesktop;
let running: number;

beforeAll(async () => {
  document.body.innerHTML = '<div id="screen-app"></div><div id="toasts"></div>';
  const failed = '上次自动更新安装未生效，请手动下载安装';
  desktop = openTestDesktop({
    'update:state': { ok: true, state: state({ phase: 'error', release: null, error: failed }) },
  });
  startKeyboard();
  registerCanvasSaver({ unsaved: () => [], save: async () => true });
  beginWork({
    scope: null,
    get running() {
      return running;
    },
  });
  startUpdates();
  // What went wrong last time is told also where no server can be reached.
  await vi.waitFor(() => expect(toasts()).toEqual([failed]));
});

/** Each test has a version of its own: what was closed for one stays closed. */
let version: string;
let count = 0;
const offer = (more: Partial<UpdateSnapshot> = {}) => {
  const { release } = state();
  desktop.send('update:changed', state({ release: release && { ...release, version }, ...more }));
};

beforeEach(() => {
  count += 1;
  version = `0.${count}.0`;
  running = 0;
  desktop.answers = {};
  desktop.heard.length = 0;
  document.getElementById('toasts')?.replaceChildren();
  document.getElementById('screen-app')?.classList.remove('hidden');
  return () => {
    offer({ phase: 'idle' });
    button('关闭更新提示')?.click();
  };
});

const dialog = () => document.querySelector<HTMLElement>('#update-mask .dialog-card');
const isOpen = () => isShown('update-mask');
const said = () => dialog()?.textContent.replace(/\s+/g, ' ').trim();
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((each) => [each.ariaLabel, each.textContent?.trim()].includes(name));
const heard = () => desktop.heard.map(([name]) => name).filter((name) => name.startsWith('update:'));

test('a new version waits for the designer to be there, and comes by itself once', async () => {
  hide('screen-app');
  offer();
  expect(document.getElementById('update-mask')).toBeNull();
  document.getElementById('screen-app')?.classList.remove('hidden');
  offer();
  expect(said()).toBe(
    `发现新版本 ${version} 当前 v0.4.0 · 发布于 2027-01-08 · 150.0 MB 更快 <b>更稳 更新会在后台下载，完成后由你确认安装。 下载慢？用网盘 稍后 立即更新（150.0 MB）`,
  );
  await userEvent.keyboard('{Escape}');
  offer({ phase: 'ready' });
  expect(isOpen()).toBe(false);
});

test('a new version does not come between the designer and what is being written', async () => {
  const field = document.createElement('textarea');
  document.getElementById('screen-app')?.append(field);
  field.focus();
  offer();
  await userEvent.keyboard('客厅 north light');
  expect([isOpen(), field.value]).toEqual([false, '客厅 north light']);
  field.blur();
  const letGo = openLayer({ element: field, kind: 'screen' });
  await new Promise((resolve) => setTimeout(resolve, 1100));
  expect(isOpen()).toBe(false);
  letGo();
  await vi.waitFor(() => expect(isOpen()).toBe(true));
  field.remove();
});

test('a download that was left to itself is told of when it has ended, well or not', async () => {
  for (const phase of ['ready', 'error'] as const) {
    offer();
    offer({ phase: 'downloading', progress: { received: 1, total: 2, percent: 50 } });
    expect(said()).toContain('50%');
    button('稍后')?.click();
    offer({ phase: 'downloading', progress: { received: 2, total: 2, percent: 100 } });
    expect(isOpen()).toBe(false);
    offer({ phase, error: phase === 'error' ? '磁盘空间不足' : '' });
    expect([isOpen(), said()]).toEqual([
      true,
      expect.stringContaining(phase === 'error' ? '磁盘空间不足' : '立即安装'),
    ]);
    button('稍后')?.click();
    offer({ phase: 'ready' });
    expect(isOpen()).toBe(false);
    version = `${version}1`;
  }
});

test('a double click begins a download, and does not cancel it', async () => {
  offer();
  desktop.answers['update:download'] = async () => {
    offer({ phase: 'downloading' });
    return new Promise(() => {});
  };
  const begin = button('立即更新（150.0 MB）') as HTMLElement;
  // Where the button that cancels will be.
  await userEvent.dblClick(begin, { position: { x: begin.offsetWidth - 12, y: begin.offsetHeight - 4 } });
  expect(button('取消下载')).toBeDefined();
  expect(heard()).toEqual(['update:download']);
});

test('a download that cannot begin says so, and leaves the way by hand', async () => {
  offer();
  desktop.answers['update:download'] = { ok: false, error: '没有访问权限', state: state() };
  button('立即更新（150.0 MB）')?.click();
  expect(button('准备下载…')?.disabled).toBe(true);
  await vi.waitFor(() => expect(said()).toContain('没有访问权限'));
  desktop.answers['update:openPage'] = { ok: true, state: state() };
  button('手动下载（网盘）')?.click();
  expect(desktop.heard.at(-1)).toEqual(['update:openPage', { manual: true }]);
});

test('the designer is asked before the application ends for an installation', async () => {
  running = 2;
  offer({ phase: 'ready' });
  button('立即安装并重启')?.click();
  await vi.waitFor(() => expect(document.getElementById('exit-confirm-mask')).not.toBeNull());
  button('取消')?.click();
  await vi.waitFor(() => expect(button('立即安装并重启')?.disabled).toBe(false));
  expect(heard()).toEqual([]);

  desktop.answers['update:install'] = async () => {
    offer({ phase: 'installing' });
    await userEvent.keyboard('{Escape}');
    expect([isOpen(), button('稍后'), button('关闭更新提示')]).toEqual([true, undefined, undefined]);
    offer({ phase: 'error', error: '没能启动安装程序' });
    return { ok: true, state: state({ phase: 'error' }) };
  };
  button('立即安装并重启')?.click();
  await vi.waitFor(() => button('仍然退出')?.click() ?? expect(heard()).toEqual(['update:install']));
  await vi.waitFor(() => expect(said()).toContain('没能启动安装程序'));
  await vi.waitFor(() => expect(button('稍后')?.closest('[inert]')).toBeNull());
});

test('after an installation that has changed nothing, the reason and the way by hand are shown', () => {
  offer({ phase: 'ready', lastInstallError: '自动更新未能完成', failedInstallVersion: version });
  expect(said()).toContain(`继续完成更新 ${version}`);
  expect(said()).toMatch(/自动更新未能完成 安装包已准备好.* 下载慢？用网盘/);
  offer({ phase: 'ready', lastInstallError: '自动更新未能完成', failedInstallVersion: '0.0.9' });
  expect(said()).toContain(`发现新版本 ${version}`);
  expect(said()).not.toContain('自动更新未能完成');
});

test('an installation that has changed nothing is told of, also when that is known only after the page is there', () => {
  offer({ phase: 'error', release: null, error: '上次自动更新安装未生效' });
  expect(toasts()).toEqual(['上次自动更新安装未生效']);
});

test('whoever asks for a new version hears what there is', async () => {
  const row = document.createElement('div');
  document.body.append(row);
  fillCheckRow(row);
  const ask = async (answer: UpdateSnapshot | string) => {
    desktop.answers['update:check'] =
      typeof answer === 'string' ? { ok: false, error: answer, state: state() } : { ok: true, state: answer };
    row.querySelector('button')?.click();
    expect(row.querySelector('button')?.disabled).toBe(true);
    await vi.waitFor(() => expect(row.querySelector('button')?.disabled).toBe(false));
    return row.querySelector('p')?.textContent;
  };
  const none = { phase: 'idle', release: null } as const;
  expect(await ask(state(none))).toMatch(/^已是最新版本 v0\.4\.0 · \d\d:\d\d$/);
  expect(await ask(state({ ...none, error: '没有联网' }))).toBe('检查失败：没有联网');
  expect(await ask('坏了')).toBe('检查失败：坏了');
  expect(toasts()).toEqual(['已是最新版本 v0.4.0', '没有联网', '坏了']);
  // Also one that the user has closed.
  offer();
  button('稍后')?.click();
  const { release } = state();
  expect(await ask(state({ phase: 'downloading', release: release && { ...release, version } }))).toContain(
    '发现新版本',
  );
  expect(isOpen()).toBe(true);
  row.remove();
});
