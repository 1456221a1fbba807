import { stage } from '../stage';
import { absRect } from './boxes';
import type { Point } from './view';

/** How far a new node stays from the edges of the canvas area, in pixels. */
const MARGIN = 16;

/** The point nearest to `at` for the upper left corner of a new node at which all of it is seen; of a larger one, its beginning. */
export function clampGraphNodeWorld(at: Point, width: number, height: number): Point {
  const { width: across, height: down } = stage().size();
  const room = absRect({ x: MARGIN, y: MARGIN, width: across - 2 * MARGIN, height: down - 2 * MARGIN });
  return {
    x: Math.max(room.x, Math.min(at.x, room.x + room.width - width)),
    y: Math.max(room.y, Math.min(at.y, room.y + room.height - height)),
  };
}
