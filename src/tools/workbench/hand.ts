import type { Point } from '../../canvas/stage/view/view';
import { clamp } from '../../contract/numbers';

/** What the pointer draws. Points are those of the sheet, in its own pixels. */
interface Hand {
  /** A press. Without the answer false, its way is followed. */
  begin(at: Point): unknown;
  /** All points from the press on. */
  move(path: readonly Point[]): void;
  end(path: readonly Point[]): void;
}

/** A press that has moved no further, in pixels of the sheet, is none. */
const LEAST = 2;

/** Whether a way leads anywhere, back to where it began or not. */
export function hasMoved([start, ...path]: readonly Point[]): boolean {
  return !!start && path.some(({ x, y }) => Math.abs(x - start.x) + Math.abs(y - start.y) > LEAST);
}

/** Lets the pointer draw on a sheet. Wherever it goes after the press, it draws on, along the edges. */
export function followHand(sheet: HTMLCanvasElement, hand: Hand): void {
  const pointOf = ({ clientX, clientY }: MouseEvent): Point => {
    const { left, top, width, height } = sheet.getBoundingClientRect();
    return {
      x: clamp(((clientX - left) * sheet.width) / width, 0, sheet.width),
      y: clamp(((clientY - top) * sheet.height) / height, 0, sheet.height),
    };
  };
  let isDrawing = false;
  sheet.addEventListener('pointerdown', (press) => {
    const start = pointOf(press);
    if (press.button !== 0 || isDrawing || hand.begin(start) === false) return;
    isDrawing = true;
    const path = [start];
    const here = new AbortController();
    addEventListener(
      'pointermove',
      (event) => {
        const steps = event.getCoalescedEvents();
        path.push(...(steps.length ? steps : [event]).map(pointOf));
        hand.move(path);
      },
      here,
    );
    const finish = () => {
      isDrawing = false;
      here.abort();
      hand.end(path);
    };
    for (const end of ['pointerup', 'pointercancel'] as const) addEventListener(end, finish, here);
  });
}
