import { clamp } from '../../../contract/numbers';
import type { Point } from '../../engine/view/view';

const STEP = 1.12;
const MOST = 8;

/** How much an element is enlarged, and how far it is moved, about its middle. */
interface Zooming {
  /** So many notches of a wheel nearer. The point that is given, counted from the middle, stays where it is. */
  step(notches: number, around?: Point): void;
  move(by: Point): void;
  reset(): void;
}

/** `changed` is told after every change how large the element is, in percent. */
export function createZooming(element: HTMLElement, least: number, changed: (percent: number) => void): Zooming {
  let zoom = 1;
  let offset: Point = { x: 0, y: 0 };
  const apply = () => {
    element.style.transform = `translate(${offset.x}px, ${offset.y}px) scale(${zoom})`;
    // For what is cut off along a line that stays where it is.
    element.style.setProperty('--zoom', String(zoom));
    element.style.setProperty('--moved', `${offset.x}px`);
    changed(Math.round(zoom * 100));
  };
  return {
    step(notches, { x, y } = offset) {
      const before = zoom;
      zoom = clamp(zoom * STEP ** notches, least, MOST);
      const grown = zoom / before;
      offset = { x: x - (x - offset.x) * grown, y: y - (y - offset.y) * grown };
      apply();
    },
    move({ x, y }) {
      offset = { x: offset.x + x, y: offset.y + y };
      apply();
    },
    reset() {
      zoom = 1;
      offset = { x: 0, y: 0 };
      apply();
    },
  };
}

/** Calls `move` for every step of a drag that begins with this press, wherever the pointer goes: with the point, and how far it has come. */
export function whileDragged(press: PointerEvent, move: (at: Point, by: Point) => void): void {
  const { currentTarget: element, pointerId, clientX, clientY } = press;
  if (!(element instanceof HTMLElement)) return;
  press.preventDefault();
  element.setPointerCapture(pointerId);
  const over = new AbortController();
  let last: Point = { x: clientX, y: clientY };
  const follow = (event: PointerEvent) => {
    const at = { x: event.clientX, y: event.clientY };
    move(at, { x: at.x - last.x, y: at.y - last.y });
    last = at;
  };
  element.addEventListener('pointermove', follow, over);
  element.addEventListener('lostpointercapture', () => over.abort(), over);
}
