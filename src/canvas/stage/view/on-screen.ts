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

/** Where new nodes come to lie, if there is room: beside a panel that is open on the right. */
export function roomForNodes(): Box {
  return besidePanel(seenWorld(MARGIN));
}

/** What a panel on the right leaves of a part of the world that reaches below it. */
export function besidePanel(seen: Box): Box {
  const panel = Number.parseFloat(document.documentElement.style.getPropertyValue('--side-panel')) || 0;
  return { ...seen, width: seen.width - panel / shownView().scale };
}

/** The point nearest to `at` for the upper left corner of a new node at which all of it is seen; of a larger one, its beginning. */
export function clampGraphNodeWorld(at: Point, width: number, height: number): Point {
  return cornerWithin(roomForNodes(), { ...at, width, height });
}

/**
 * The point nearest to a box's own for its upper left corner at which all of it lies in this part of the world; of a larger
 * one, its beginning.
 */
export function cornerWithin(room: Box, { x, y, width, height }: Box): Point {
  return {
    x: clamp(x, room.x, room.x + room.width - width),
    y: clamp(y, room.y, room.y + room.height - height),
  };
}
