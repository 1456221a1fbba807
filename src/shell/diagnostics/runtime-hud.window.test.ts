/*
 * Tests the live panel with real keys and real animation frames, and its wording by calling
 * hudText directly. The statistics come from one mock registered for the whole file, which also
 * shows whether the panel asks for them. The panel element outlives the tests, so the first test
 * has to run first to find none.
 */
import '../../page/styles/index.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startKeyboard } from '../keys/keyboard';
import { type RuntimeStats, registerRuntimeStats, runtimeStats } from '../runtime-stats';
import { hudText, runtimeHud, startRuntimeHud } from './runtime-hud';

const panel = () => document.getElementById('vd-runtime-hud');
const figures = vi.fn((): Partial<RuntimeStats> => ({ nodes: 3, byType: { image: 2, note: 1 } }));
registerRuntimeStats(figures);
startKeyboard();

// Hiding the panel after a test stores “off”, so the entry is removed before the next one starts.
beforeEach(() => localStorage.removeItem('vd_perf_hud'));
afterEach(() => runtimeHud.hide());

const frames = (count: number) =>
  new Promise<void>((resolve) => {
    // Each frame asks for the next until none is left, so the promise resolves inside the last of
    // the counted frames.
    const next = (left: number) => (left === 0 ? resolve() : requestAnimationFrame(() => next(left - 1)));
    next(count);
  });

test('the keys show the panel while the user types, and the next start shows it again', async () => {
  document.body.append(document.createElement('input'));
  document.querySelector('input')?.focus();
  startRuntimeHud();
  expect(panel()).toBeNull();
  await userEvent.keyboard('{Control>}{Alt>}{Shift>}[KeyD]{/Shift}{/Alt}{/Control}');
  expect([runtimeHud.isVisible(), localStorage.getItem('vd_perf_hud')]).toEqual([true, 'on']);
  // The rate must not be 0, so this waits past the first paint until half a second has been
  // measured and painted.
  await vi.waitFor(() => expect(panel()?.textContent).toMatch(/^FPS [1-9]\d* {2}· {2}3 节点 {2}· {2}0 连线\n/));
  expect(getComputedStyle(panel() as HTMLElement).pointerEvents).toBe('none');

  runtimeHud.hide();
  // Hiding has just stored “off”; this puts back what a user leaves behind who closes the window
  // with the panel open.
  localStorage.setItem('vd_perf_hud', 'on');
  startRuntimeHud();
  expect(runtimeHud.isVisible()).toBe(true);
});

test('while it is hidden it asks for no frame and for no figures', async () => {
  runtimeHud.show();
  // The first frame after showing paints at once, so two frames are enough for the figures to be
  // asked for.
  await frames(2);
  expect(figures).toHaveBeenCalled();
  runtimeHud.hide();
  figures.mockClear();
  const asked = vi.spyOn(window, 'requestAnimationFrame');
  // Longer than the 300 ms between two paints, so a loop that went on running would have asked for
  // figures by now.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(asked).not.toHaveBeenCalled();
  expect(figures).not.toHaveBeenCalled();
  asked.mockRestore();
});

test('the panel leaves out what there is not', () => {
  const stats = runtimeStats() as RuntimeStats;
  // Five lines instead of seven: the kinds and the images drop out entirely, while viewport,
  // culling and memory keep their lines with a substitute text.
  expect(hudText({ ...stats, byType: {}, memory: null }, 0).split('\n')).toEqual([
    'FPS 0  ·  3 节点  ·  0 连线',
    '选区 0  ·  待生成 0  ·  撤销 0 / 重做 0',
    '缩放 0%  ·  视口 --',
    '视口裁剪待机  ·  schema v3',
    'JS 不可用',
  ]);
  const full: RuntimeStats = {
    ...stats,
    viewport: { w: 1120, h: 626 },
    culling: { enabled: true, total: 9, visible: 4, culled: 5 },
    images: { fullCount: 1, fullMB: 90, thumbCount: 8, thumbMB: 4, worker: true },
    memory: { usedMB: 42, totalMB: 60, limitMB: 4096 },
  };
  expect(hudText(full, 60).split('\n').slice(2)).toEqual([
    '缩放 0%  ·  视口 1120×626',
    '可见 4/9  ·  schema v3',
    'image 2 · note 1',
    'IMG full 90MB · thumb 4MB',
    'JS 42 / 4096 MB',
  ]);
});
