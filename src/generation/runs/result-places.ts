import type { Size } from '../../canvas/engine/media/pictures';
import type { CanvasNode } from '../../canvas/engine/node-kinds';
import { fastVisualNodeRect } from '../../canvas/engine/view/boxes';
import { findFreeNodePlacement } from '../../canvas/engine/view/free-place';
import type { Point } from '../../canvas/engine/view/view';

const GAP = 50;
/** Between a generator and its results. */
const GAP_TO_GENERATOR = 100;

/** Where the results of a run will be: on the right of its generator, row by row. */
export function resultPlaces(generator: CanvasNode, count: number, card: Size, most = 2): Point[] {
  const from = fastVisualNodeRect(generator);
  const columns = Math.min(most, count);
  const rows = Math.ceil(count / columns);
  const [width, height] = [columns * (card.width + GAP) - GAP, rows * (card.height + GAP) - GAP];
  const middle = from.y + Math.max(0, (from.height - height) / 2);
  const { x, y } = findFreeNodePlacement({ x: from.x + from.width + GAP_TO_GENERATOR, y: middle }, width, height);
  return Array.from({ length: count }, (_, place) => ({
    x: x + (place % columns) * (card.width + GAP),
    y: y + Math.floor(place / columns) * (card.height + GAP),
  }));
}
