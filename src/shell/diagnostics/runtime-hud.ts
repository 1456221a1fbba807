import './runtime-hud.css';
import { SCHEMA_VERSION } from '../../contract/canvas-state';
import { registerCommand } from '../keys/commands';
import { remember } from '../remember';
import { type RuntimeStats, runtimeStats } from '../runtime-stats';

const STORED = 'vd_perf_hud';
/** The frame rate is the mean of at least this time. */
const MEASURE_MS = 500;
const REPAINT_MS = 300;

let panel: HTMLElement | undefined;
let visible = false;
let frame = 0;

/** What the frames since the panel was shown have told. */
let measured = { frames: 0, since: 0, fps: 0, paintedAt: Number.NEGATIVE_INFINITY };

/** The small panel of live figures over the canvas. While it is hidden, nothing is counted and no frame asked for. */
export const runtimeHud = {
  toggle: () => setEnabled(!visible),
  show: () => {
    if (!visible) setEnabled(true);
  },
  hide: () => {
    if (visible) setEnabled(false);
  },
  isVisible: () => visible,
  snapshot: runtimeStats,
};

/** Shows the panel when it was shown last, and binds its keys for the whole window. */
export function startRuntimeHud(): void {
  registerCommand({
    id: 'runtime-hud',
    label: '实时性能面板',
    keys: ['Ctrl+Alt+Shift+D', 'Ctrl+Alt+Shift+KeyD'],
    once: true,
    reach: 'everywhere',
    run: runtimeHud.toggle,
  });
  if (localStorage.getItem(STORED) === 'on') setEnabled(true, false);
}

/** The lines of the panel. */
export function hudText(stats: RuntimeStats, fps: number): string {
  const { nodes, edges, selected, pending, undo, redo, zoom, viewport, culling, byType, images, memory } = stats;
  const kinds = Object.entries(byType).map(([kind, count]) => `${kind} ${count}`);
  return [
    `FPS ${fps}  ·  ${nodes} 节点  ·  ${edges} 连线`,
    `选区 ${selected}  ·  待生成 ${pending}  ·  撤销 ${undo} / 重做 ${redo}`,
    `缩放 ${zoom}%  ·  视口 ${viewport ? `${viewport.w}×${viewport.h}` : '--'}`,
    `${culling?.enabled ? `可见 ${culling.visible}/${culling.total}` : '视口裁剪待机'}  ·  schema v${SCHEMA_VERSION}`,
    ...(kinds.length > 0 ? [kinds.join(' · ')] : []),
    ...(images ? [`IMG full ${images.fullMB}MB · thumb ${images.thumbMB}MB`] : []),
    `JS ${memory ? `${memory.usedMB} / ${memory.limitMB} MB` : '不可用'}`,
  ].join('\n');
}

function setEnabled(enabled: boolean, persist = true): void {
  visible = enabled;
  panel ??= makePanel();
  panel.classList.toggle('hidden', !enabled);
  cancelAnimationFrame(frame);
  if (enabled) {
    measured = { frames: 0, since: performance.now(), fps: 0, paintedAt: Number.NEGATIVE_INFINITY };
    frame = requestAnimationFrame(followFrame);
  }
  if (persist) remember(STORED, enabled ? 'on' : 'off');
}

function followFrame(): void {
  frame = requestAnimationFrame(followFrame);
  const now = performance.now();
  measured.frames += 1;
  const elapsed = now - measured.since;
  if (elapsed >= MEASURE_MS) {
    measured.fps = Math.round((measured.frames * 1000) / elapsed);
    measured.frames = 0;
    measured.since = now;
  }
  if (now - measured.paintedAt < REPAINT_MS) return;
  measured.paintedAt = now;
  const stats = runtimeStats();
  if (stats && panel) panel.textContent = hudText(stats, measured.fps);
}

function makePanel(): HTMLElement {
  const element = document.createElement('div');
  element.id = 'vd-runtime-hud';
  element.role = 'status';
  element.ariaLive = 'polite';
  document.body.append(element);
  return element;
}
