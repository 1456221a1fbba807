import { html } from 'lit-html';
import { isTypingField } from '../../../shell/keys/focus';
import { canvasHasKeys } from '../../../shell/keys/keyboard';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { registerGesture } from '../input/input';
import { nodeKind } from '../node-kinds';
import { nodes } from '../node-list';
import { nodeAtClientPoint } from '../scene/hit-testing';
import { mount, stage, wrap } from '../stage';
import { beginFastPan, commitFastPan, updateFastPan } from './fast-pan';
import { commitFastZoom, queueZoom } from './fast-zoom';
import { panelsWorld } from './panels-world';
import { clientToWorld, followView, isMoving, isPreview, stagePoint } from './view';
import { wheelNotches } from './wheel';

/** What one notch of a mouse's wheel zooms by. */
const ZOOM_STEP = 1.15;

/** The bit of `PointerEvent.buttons` that a pan goes on with; null while nobody pans. */
let panButton: number | null = null;
let spaceDown = false;
/** The pointer's last move over the page. */
let lastMove: PointerEvent | null = null;

/** The user's own ways over the canvas: the wheel zooms, the middle button or Space and a drag pans. */
export function startNavigation(): void {
  // All of these are seen before the stage and what lies over it, and kept from them: what pans or
  // zooms does nothing else, and costs no search for a shape under the pointer.
  wrap().addEventListener('wheel', zoomAtPointer, { capture: true, passive: false });
  wrap().addEventListener('pointerdown', press, { capture: true });
  // With another button held already, a middle press is no `pointerdown`. It must not begin anything either.
  wrap().addEventListener('mousedown', (event) => event.button === 1 && takeOver(event), { capture: true });
  for (const type of ['pointerup', 'mouseup'] as const) addEventListener(type, keepFromPasting, { capture: true });
  addEventListener('pointermove', followPointer, { capture: true });
  addEventListener('pointerup', endPan, { capture: true });
  addEventListener('pointercancel', endPan, { capture: true });

  addEventListener('keydown', holdSpace);
  addEventListener('keyup', ({ code }) => {
    if (code === 'Space') spaceDown = false;
  });
  registerGesture({
    state: () => ({ spaceDown, panning: panButton !== null, middlePanActive: !!panButton && (panButton & 4) > 0 }),
    cancel: () => {
      spaceDown = false;
      endPan();
      commitFastZoom();
    },
  });
  followView('preview', ({ scale }) => {
    const field = document.getElementById('st-zoom');
    const percent = `${Math.round(scale * 100)}%`;
    // Even the same text would have the whole page laid out anew, in each step of a pan.
    if (field && field.textContent !== percent) field.textContent = percent;
    // The stage has seen nothing of the pointer meanwhile, or only where it was over the moved drawing.
    if (lastMove && !isMoving()) stage().setPointersPositions(lastMove);
  });
  registerShortcut({ section: 'view', action: '缩放画布', keys: html`<kbd>滚轮</kbd>` });
  registerShortcut({
    section: 'view',
    action: '平移画布',
    keys: html`<kbd>空格</kbd><span>+</span>左键拖拽，或<kbd>中键</kbd>拖拽`,
  });
}

/** A drawer or a menu over the canvas scrolls by itself. */
function zoomAtPointer(event: WheelEvent): void {
  if (!isOnCanvas(event)) return;
  takeOver(event);
  const notches = wheelNotches(event);
  if (notches && !turnNodeWheel(event, notches)) queueZoom(ZOOM_STEP ** notches, stagePoint(event));
}

/** A zoom or a pan that has begun is not ended by what comes under the pointer, and costs no search for it. */
function turnNodeWheel(event: WheelEvent, notches: number): boolean {
  if (isPreview() || !isInside(event, mount()) || !nodes.some(({ type }) => nodeKind(type)?.turnWheel)) return false;
  const { clientX, clientY } = event;
  const node = nodeAtClientPoint(clientX, clientY)?.sceneNode;
  const at = node?.getTransform().copy().invert().point(clientToWorld(clientX, clientY));
  return (node && at && nodeKind(node.vdType)?.turnWheel?.(node, notches, at)) ?? false;
}

function press(event: PointerEvent): void {
  // Whatever the press is for, it is for what the user sees.
  commitFastZoom();
  const isSpacePan = event.button === 0 && spaceDown && isOnCanvas(event);
  if (event.button !== 1 && !isSpacePan) return;
  // Keeps the mouse events of this press from everyone, too.
  takeOver(event);
  // The pan goes on outside the window, and learns there that the button is let go.
  wrap().setPointerCapture(event.pointerId);
  panButton = event.buttons;
  beginFastPan(event.clientX, event.clientY);
}

function followPointer(event: PointerEvent): void {
  lastMove = event;
  if (panButton === null) return;
  // Another button that is still held keeps the release of this one from being a `pointerup`.
  if (!(event.buttons & panButton)) {
    endPan(event);
    return;
  }
  takeOver(event);
  updateFastPan(event.clientX, event.clientY);
}

function endPan(event?: Event): void {
  if (panButton === null) return;
  if (event) takeOver(event);
  panButton = null;
  commitFastPan();
}

function holdSpace(event: KeyboardEvent): void {
  if (event.code !== 'Space' || !canvasHasKeys(event)) return;
  event.preventDefault();
  spaceDown = true;
}

/** Some systems paste with the middle button: whatever is on the clipboard would come onto the canvas. */
function keepFromPasting(event: MouseEvent): void {
  if (event.button === 1 && (isInside(event, wrap()) || !isTypingField(event.target))) event.preventDefault();
}

/** Whether the canvas itself is meant, or what stands on it. An open list lies before both. A pan has all of the area. */
function isOnCanvas(event: Event): boolean {
  if (panButton !== null) return true;
  if (event.target instanceof Element && event.target.closest('select:open')) return false;
  return isInside(event, mount()) || isInside(event, panelsWorld());
}

function isInside(event: Event, element: Element): boolean {
  return event.target instanceof Node && element.contains(event.target);
}

function takeOver(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
