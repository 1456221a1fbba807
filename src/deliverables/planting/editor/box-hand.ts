import { clamp } from '../../../contract/numbers';
import type { SoftBox } from '../../furnishing/items';

/**
 * Lets the pointer draw a box on a picture from a press on, in shares of its sides; wherever it goes, it draws on along the
 * edges. `move` is told of each step, and `end` of the last.
 */
export function drawBox(press: PointerEvent, sheet: HTMLElement, move: (box: SoftBox) => void, end: () => void): void {
  const pointOf = ({ clientX, clientY }: MouseEvent) => {
    const { left, top, width, height } = sheet.getBoundingClientRect();
    return [clamp((clientX - left) / width, 0, 1), clamp((clientY - top) / height, 0, 1)] as const;
  };
  const [startX, startY] = pointOf(press);
  const here = new AbortController();
  addEventListener(
    'pointermove',
    (event) => {
      const [x, y] = pointOf(event);
      move([Math.min(startX, x), Math.min(startY, y), Math.max(startX, x), Math.max(startY, y)]);
    },
    here,
  );
  const finish = () => {
    here.abort();
    end();
  };
  for (const last of ['pointerup', 'pointercancel'] as const) addEventListener(last, finish, here);
}
