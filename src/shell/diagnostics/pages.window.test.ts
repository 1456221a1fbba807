/*
 * Runs both settings pages in a real document against a test desktop, and checks them through
 * their texts and buttons. Each test starts with a fresh body and a desktop that answers the read
 * with REPORT, and swaps the answers to provoke failures. The clipboard spy is shared by the whole
 * file. The performance test first needs a page without canvas statistics, so it registers them
 * only after the first refresh.
 */
import '../../page/styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DiagnosticsReport } from '../../contract/diagnostics';
import { type RuntimeStats, registerRuntimeStats } from '../runtime-stats';
import { openTestDesktop, type TestDesktop, toasts } from '../test-desktop';
import { renderLogPage } from './log-page';
import { renderPerformancePage } from './performance-page';
import { runtimeHud } from './runtime-hud';

/**
 * The boot log has three lines, which gives “最近 3 行”, and its unclosed tag would vanish from the
 * text if it were taken as markup. The render mode makes both pages say software.
 */
const REPORT: DiagnosticsReport = {
  ok: true,
  boot: '21:07:45  app 已加载\n21:07:46  init() 开始\n21:07:47  ERROR: <b>',
  crash: '暂无错误日志',
  health: { safeRenderMode: true },
  environment: {
    version: '0.9.1',
    shell: '45.8.2',
    browser: '150.0',
    scriptRuntime: '24.1',
    platform: 'win32',
    arch: 'x64',
  },
};

let body: HTMLElement;
let desktop: TestDesktop;
const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();

beforeEach(() => {
  document.body.innerHTML = '<div id="toasts"></div><div id="set-body"></div>';
  body = document.getElementById('set-body') as HTMLElement;
  desktop = openTestDesktop({ 'diagnostics:read': REPORT });
  // Clearing forgets the calls but keeps the resolved answer, so the spy goes on working for the
  // next test.
  copied.mockClear();
});

/**
 * The label has to match exactly. A button that is not found is passed over silently, and the
 * expectation after it has to notice.
 */
const press = (label: string) =>
  [...body.querySelectorAll('button')].find(({ textContent }) => textContent === label)?.click();
const texts = (selector: string) => [...body.querySelectorAll(selector)].map(({ textContent }) => textContent);

test('the log page shows the report and copies it as one text', async () => {
  renderLogPage(body);
  // Checked without waiting: the page draws its placeholders before the desktop's answer can
  // arrive.
  expect([...texts('dd'), ...texts('small'), ...texts('pre')]).toEqual([
    ...['读取中', '读取中', '读取中', '最近记录', '仅保存在本机', '正在读取…', '正在读取…'],
  ]);
  press('复制诊断信息');
  // Copying before the answer works from a null report: the version comes from the application
  // itself, the other environment fields stay empty and the renderer counts as hardware.
  expect(copied.mock.lastCall?.[0].split('\n')).toEqual([
    'VIRDA Studio 诊断信息',
    'Version: 1.2.3',
    'Electron: ',
    'Chromium: ',
    'Node.js: ',
    'Platform: ',
    'Renderer: hardware',
    ...['', '--- 启动日志 ---', '暂无启动日志', '', '--- 错误日志 ---', '暂无错误日志'],
  ]);

  await vi.waitFor(() => expect(texts('dd')).toEqual(['v0.9.1', '软件渲染', 'Electron 45.8.2 / x64']));
  expect(texts('pre')).toEqual([REPORT.boot, REPORT.crash]);
  expect(texts('small')[0]).toBe('最近 3 行');
  press('复制诊断信息');
  expect(copied.mock.lastCall?.[0]).toContain(
    'Version: 0.9.1\nElectron: 45.8.2\nChromium: 150.0\nNode.js: 24.1\nPlatform: win32 x64\nRenderer: software\n',
  );
  await vi.waitFor(() => expect(toasts()).toEqual(['诊断信息已复制', '诊断信息已复制']));
});

test('the log page tells what did not work and keeps what it shows', async () => {
  renderLogPage(body);
  await vi.waitFor(() => expect(texts('small')[0]).toBe('最近 3 行'));
  // The new answers have no entry for the read, so refreshing fails. The empty message makes the
  // page use its own words for the folder.
  desktop.answers = { 'diagnostics:openFolder': { ok: false, msg: '' } };
  press('刷新日志');
  await vi.waitFor(() => expect(texts('pre')).toEqual(['读取失败：diagnostics:read 没有回应', REPORT.crash]));
  // The line count still belongs to the earlier report, because a failed read replaces the boot
  // text alone.
  expect(texts('small')[0]).toBe('最近 3 行');

  press('打开日志目录');
  copied.mockRejectedValueOnce(new Error('denied'));
  press('复制诊断信息');
  // Sorted, because the two toasts come from separate promises and their order is not what is
  // tested.
  await vi.waitFor(() => expect(toasts().sort()).toEqual(['复制失败，请手动选择日志内容', '无法打开日志目录']));
});

test('the performance page shows the figures of the moment, and switches the panel of live figures', async () => {
  renderPerformancePage(body);
  expect(texts('strong')).toEqual(['读取中…', '读取中…', '读取中…', '读取中…']);
  // Without statistics three cards show their empty texts, while the rendering card already
  // follows the report.
  await vi.waitFor(() => expect(texts('strong')).toEqual(['未打开项目', '软件渲染', '—', '暂无缓存']));
  expect(texts('.pill')).toEqual(['已启用']);

  const stats: Partial<RuntimeStats> = {
    nodes: 320,
    edges: 41,
    zoom: 85,
    viewport: { w: 1120, h: 626 },
    culling: { enabled: true, total: 320, visible: 12, culled: 308 },
    images: { fullCount: 3, fullMB: 90, thumbCount: 28, thumbMB: 6, worker: true },
    memory: { usedMB: 205, totalMB: 300, limitMB: 4096 },
  };
  registerRuntimeStats(() => stats);
  // With no answer the report becomes null, so the rendering card changes from software to
  // hardware.
  desktop.answers = {};
  press('刷新状态');
  expect(texts('footer span')).toEqual(['正在刷新…']);
  await vi.waitFor(() => expect(texts('footer span')).toEqual(['状态已更新']));
  // The cache adds full images and thumbnails, 90 + 6 = 96 MB. The memory note below comes from
  // 205 / 4096, about 5.004 %, rounded to 5.
  expect(texts('strong')).toEqual(['320 节点，41 连线', '硬件加速', '205 / 4096 MB', '96 MB']);
  expect(texts('.figures small')).toEqual([
    '缩放 85%，视口 1120×626',
    '默认使用 GPU 加速',
    '已用约 5%',
    '原图 3，缩略图 28，后台解码',
  ]);
  expect(texts('.pill')).toEqual(['视口裁剪运行中']);
  // The registered function hands out this same object, so changing it in place is enough for the
  // next refresh to see it.
  Object.assign(stats, { viewport: null, culling: null, images: null, memory: null });
  press('刷新状态');
  await vi.waitFor(() => expect(texts('strong').slice(2)).toEqual(['浏览器未开放', '暂无缓存']));
  expect(texts('.pill')).toEqual(['自动优化已启用']);

  expect(texts('.segments .on')).toEqual(['关闭']);
  press('开启');
  expect([texts('.segments .on'), runtimeHud.isVisible()]).toEqual([['开启'], true]);
  press('关闭');
  expect([texts('.segments .on'), runtimeHud.isVisible()]).toEqual([['关闭'], false]);
});
