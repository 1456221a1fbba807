import { html } from 'lit-html';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { canvasHasKeys, registerGesture } from '../input/input';
import { mount, stage, wrap } from '../stage';
import { followView, setView, setZoom, view, zoom } from './view';

const ZOOM_STEP = 1.15;
const PANNING = 'vd-middle-panning';

/** The pointer's last place on the page while the view is panned; null at other times. */
let pan: { x: number; y: number } | null = null;
let spaceDown = false;

/** The user's own ways over the canvas: the wheel zooms, the middle button or Space and a drag pans. */
export function startNavigation(): void {
  // All of these are seen before the stage and what lies over it, and kept from them: what pans or
  // zooms does nothing else, and costs no search for a shape under the pointer.
  mount().addEventListener('wheel', zoomAtPointer, { capture: true, passive: false });
  wrap().addEventListener('pointerdown', beginPan, { capture: true });
  addEventListener('pointermove', movePan, { capture: true });
  addEventListener('pointerup', endPan, { capture: true });
  addEventListener('pointercancel', endPan, { capture: true });

  addEventListener('keydown', holdSpace);
  addEventListener('keyup', ({ code }) => {
    if (code === 'Space') spaceDown = false;
  });
  registerGesture({
    cancel: () => {
      spaceDown = false;
      endPan();
    },
  });
  followView('preview', showZoom);
  registerShortcut({ place: 1, action: '缩放画布', keys: html`<kbd>滚轮</kbd>` });
  registerShortcut({
    place: 2,
    action: '平移画布',
    keys: html`<kbd>空格</kbd>+左键拖拽，或 <kbd>中键</kbd>拖拽`,
  });
}

/** One step, however far the wheel has turned. */
function zoomAtPointer(event: WheelEvent): void {
  takeOver(event);
  setZoom(event.deltaY > 0 ? zoom() / ZOOM_STEP : zoom() * ZOOM_STEP, stagePoint(event));
}

function beginPan(event: PointerEvent): void {
  const withSpace = event.button === 0 && spaceDown && isOnEmptyStage(event);
  if (event.button !== 1 && !withSpace) return;
  // Keeps the mouse events of this press from everyone, too.
  takeOver(event);
  pan = { x: event.clientX, y: event.clientY };
  wrap().classList.add(PANNING);
}

function movePan(event: PointerEvent): void {
  if (!pan) return;
  takeOver(event);
  const { x, y, scale } = view();
  setView({ x: x + event.clientX - pan.x, y: y + event.clientY - pan.y, scale });
  pan = { x: event.clientX, y: event.clientY };
}

function endPan(event?: Event): void {
  if (!pan) return;
  if (event) takeOver(event);
  pan = null;
  wrap().classList.remove(PANNING);
}

function holdSpace(event: KeyboardEvent): void {
  if (event.code !== 'Space' || !canvasHasKeys()) return;
  // On a button, Space presses the button.
  if (document.activeElement?.closest('button, select, summary, a[href], [role="button"]')) return;
  event.preventDefault();
  spaceDown = true;
}

function showZoom(): void {
  const field = document.getElementById('st-zoom');
  if (field) field.textContent = `${Math.round(zoom() * 100)}%`;
}

function isOnEmptyStage(event: PointerEvent): boolean {
  const overStage = event.target instanceof Node && mount().contains(event.target);
  return overStage && !stage().getIntersection(stagePoint(event));
}

function stagePoint({ clientX, clientY }: MouseEvent): { x: number; y: number } {
  const { left, top } = mount().getBoundingClientRect();
  return { x: clientX - left, y: clientY - top };
}

function takeOver(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
