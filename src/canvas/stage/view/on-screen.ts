import { clamp } from '../../../contract/numbers';
import { stage } from '../stage';
import type { Box } from './boxes';
import { type Point, shownView } from './view';

/** How far a new node stays from the edges of the canvas area, in pixels. */
const MARGIN = 16;

/** The part of the world that the user sees, so many pixels smaller on each side. */
export function seenWorld(margin = 0): Box {
  const { x, y, scale } = shownView();
  const { width, height } = stage().size();
  return {
    x: (margin - x) / scale,
    y: (margin - y) / scale,
    width: (width - 2 * margin) / scale,
    height: (height - 2 * margin) / scale,
  };
}

/** Where new nodes come to lie, if there is room. */
export function roomForNodes(): Box {
  return seenWorld(MARGIN);
}

/** The point nearest to `at` for the upper left corner of a new node at which all of it is seen; of a larger one, its beginning. */
export function clampGraphNodeWorld(at: Point, width: number, height: number): Point {
  return cornerWithin(roomForNodes(), { ...at, width, height });
}

/** The same for any part of the world. */
export function cornerWithin(room: Box, { x, y, width, height }: Box): Point {
  return {
    x: clamp(x, room.x, room.x + room.width - width),
    y: clamp(y, room.y, room.y + room.height - height),
  };
}
