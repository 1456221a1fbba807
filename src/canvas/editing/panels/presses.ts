import { letGoAfterMouse } from '../../../shell/keys/after-mouse';
import { isTypingField } from '../../../shell/keys/focus';
import { addsToSelection, holdsCtrl } from '../../../shell/keys/pressed';
import { isLegible } from '../../cards/paint-pieces';
import { SMALL_TEXT } from '../../cards/pieces';
import { isDragged } from '../../stage/input/input';
import { selection } from '../../stage/selection';
import { wrap } from '../../stage/stage';
import { sharedBox } from '../../stage/view/boxes';
import { focusCanvasNode } from '../../stage/view/fitting';
import { zoom } from '../../stage/view/view';
import { startGraphDrag } from '../connecting/connection-drag';
import { startPointerNodeDrag } from '../dragging/pointer-drag';
import { showNodeMenu } from '../menus/node-menu';
import { select, toggleNodeSelection } from '../selection/selection';
import type { OpenPanel } from './open-panels';
import { sideOf } from './ports';

/** How much larger what is written on a panel's buttons is than the small print of cards. */
const LARGER = 13 / SMALL_TEXT;

/** A press on a panel is one on its node: it selects, the head drags, ports begin edges, the right button opens the menu. */
export function bindPresses(panel: OpenPanel): void {
  const selectAlone = () => {
    // Whoever works in a panel leaves the other selected ones selected.
    if (!selection().includes(panel.node)) select(panel.node);
  };
  let pressed: MouseEvent | undefined;
  const press = (event: PointerEvent) => {
    pressed = event;
    if (event.button !== 0 || isForSelection(event)) return;
    selectAlone();
    const port = panel.ports.find((each) => each === event.target);
    if (port) startGraphDrag(panel.node, sideOf(port), event);
    else if (isUnread(event) || isOnHead(event)) startPointerNodeDrag(panel.node, event);
  };
  const click = (event: MouseEvent) => {
    if (isForSelection(event)) toggleNodeSelection(panel.node);
    // A copy that was dragged off the panel has been selected by then, wherever it was let go.
    else if (event.detail && pressed && isDragged(pressed, event)) return;
    // From afar nobody works in it: of several selected ones it is chosen, as any card.
    else if (isUnread(event)) select(panel.node);
    else selectAlone();
  };
  panel.element.addEventListener('pointerdown', press);
  panel.element.addEventListener('click', click);
  panel.element.addEventListener('pointerdown', (event) => isUnread(event) && takeOver(event, press), {
    capture: true,
  });
  // The guide for newcomers presses for them, from wherever they look.
  panel.element.addEventListener('click', (event) => event.isTrusted && isUnread(event) && takeOver(event, click), {
    capture: true,
  });
  // With a pen or a finger, it would be scrolled.
  panel.element.addEventListener('touchstart', (event) => isUnread(event) && event.preventDefault(), {
    passive: false,
  });
  letGoAfterMouse(panel.element);
  panel.element.addEventListener('contextmenu', (event) => {
    // It has a menu of its own, to cut, copy and paste.
    if (isTypingField(event.target) && !isUnread(event)) return;
    event.preventDefault();
    if (!event.altKey) showNodeMenu(event.clientX, event.clientY, panel.node);
  });
}

/** What cannot be read is not pressed: all of a panel is its node then, but for the ports. An open list lies before it. */
function isUnread({ target }: Event): boolean {
  return !isLegible(zoom() * LARGER) && target instanceof Element && !target.closest('.vdn-port, select:open');
}

/** Keeps a press from what stands on the panel. */
function takeOver<Press extends MouseEvent>(event: Press, run: (event: Press) => void): void {
  event.preventDefault();
  event.stopPropagation();
  // Keys are the canvas's after it, also where a field had them.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  run(event);
}

/** In a field, Shift and a click mark its text. */
function isForSelection(event: MouseEvent): boolean {
  return isTypingField(event.target) && !isUnread(event) ? holdsCtrl(event) : addsToSelection(event);
}

/** Escape goes from a control back to the canvas, and Tab to panels that are out of view. */
export function bindKeys(panel: OpenPanel): void {
  panel.element.addEventListener('keydown', (event) => {
    const { key, target, isComposing } = event;
    // An open list closes first.
    if (key !== 'Escape' || isComposing || !(target instanceof HTMLElement) || target.closest('select:open')) return;
    event.preventDefault();
    target.blur();
  });
  panel.element.addEventListener('focusin', ({ target }) => {
    if (target instanceof Element && !isInView(target)) focusCanvasNode(panel.node);
  });
}

/** Whether some of it lies in the window, and not behind an open drawer. */
function isInView(element: Element): boolean {
  const [seen, canvas] = [element, wrap()].map((each) => each.getBoundingClientRect());
  if (!seen || !canvas || !sharedBox(seen, canvas)) return false;
  return !document.elementFromPoint(seen.x + seen.width / 2, seen.y + seen.height / 2)?.closest('.canvas-drawer');
}

function isOnHead({ target }: Event): boolean {
  return target instanceof Element && !!target.closest('.ni-head') && !target.closest('button, select, input');
}
