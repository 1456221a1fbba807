import { cardWidth } from '../../canvas/kinds/image/image-node';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import type { Point } from '../../canvas/stage/view/view';
import type { ImageSize } from '../../contract/image-header';

const COLUMNS = 3;
const GAP = 36;

/** How far to the right and down of the first layer's card another one lies. `sizes` are those of all, in their order. */
export function layerOffset(place: number, sizes: readonly (ImageSize | null)[], usualWidth: number): Point {
  const row = Math.floor(place / COLUMNS);
  const before = Array.from({ length: place % COLUMNS }, (_, column) => sizes[row * COLUMNS + column]);
  const widths = before.map((size) => (size ? cardWidth(size.w, size.h) : usualWidth));
  return { x: widths.reduce((sum, width) => sum + width + GAP, 0), y: row * (NODE_CARD_H + GAP) };
}

/** What so many cards take, as far as it is known before they come. */
export function gridSize(count: number, width: number): { width: number; height: number } {
  const rows = Math.ceil(count / COLUMNS);
  return { width: COLUMNS * (width + GAP) - GAP, height: rows * (NODE_CARD_H + GAP) - GAP };
}
