import { clamp } from '../../../../contract/numbers';
import type { Point } from '../../../stage/view/view';
import { wheelNotches } from '../../../stage/view/wheel';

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

/** A turn of the wheel over a stage zooms what lies in its middle, about the pointer. */
export function zoomAtPointer(event: WheelEvent, stage: HTMLElement, zooming: Zooming): void {
  event.preventDefault();
  const { x, y, width, height } = stage.getBoundingClientRect();
  zooming.step(wheelNotches(event), { x: event.clientX - x - width / 2, y: event.clientY - y - height / 2 });
}

/**
 * A press on two pictures that lie on each other: with Alt or the middle button it moves both, with the left one the line
 * that parts them. `split` is told where the pointer is in `area`, in percent of its width.
 */
export function dragComparison(
  press: PointerEvent,
  area: HTMLElement,
  zooming: Zooming,
  split: (percent: number) => void,
): void {
  const follow = ({ x }: Point) => {
    const { left, width } = area.getBoundingClientRect();
    split(((x - left) / Math.max(1, width)) * 100);
  };
  if (press.button === 1 || press.altKey) {
    whileDragged(press, (_at, by) => zooming.move(by));
  } else if (press.button === 0) {
    follow(press);
    whileDragged(press, follow);
  }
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
