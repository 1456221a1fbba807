import { cardWidth } from '../../canvas/kinds/image/image-node';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import type { Size } from '../../canvas/stage/media/pictures';
import type { Box } from '../../canvas/stage/view/boxes';
import type { Layer } from '../../providers/requests/layer-answer';

const COLUMNS = 3;
const GAP = 36;

/**
 * Where the cards of a picture's layers lie, by their places in the answer, seen from the corner of the first: row by row. One
 * that is still missing keeps its place, as wide as `usualWidth`.
 */
export function layerGrid(layers: readonly Pick<Layer, 'place' | 'size'>[], usualWidth: number): Box[] {
  const count = Math.max(0, ...layers.map(({ place }) => place + 1));
  const boxes: Box[] = [];
  for (let place = 0; place < count; place += 1) {
    const size = layers.find((layer) => layer.place === place)?.size;
    const left = place % COLUMNS ? boxes[place - 1] : undefined;
    boxes.push({
      x: left ? left.x + left.width + GAP : 0,
      y: Math.floor(place / COLUMNS) * (NODE_CARD_H + GAP),
      width: size ? cardWidth(size.w, size.h) : usualWidth,
      height: NODE_CARD_H,
    });
  }
  return boxes;
}

/** What all of them take together. */
export function gridSize(boxes: readonly Box[]): Size {
  return {
    width: Math.max(...boxes.map(({ x, width }) => x + width)),
    height: Math.max(...boxes.map(({ y, height }) => y + height)),
  };
}
