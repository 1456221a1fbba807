import type { Box } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';

type Block = Pick<Box, 'width' | 'height'>;

interface Rows {
  /** Between two blocks of a row, and between two rows. */
  gap: { across: number; down: number };
  /** All of them together have about the shape of the view, given as its width for its height. */
  viewShape: number;
}

/** No row is filled to its end, and no block as high as its row. */
const SPARE = 1.25;

/** Puts blocks side by side in rows, each as high as its tallest. Answers their upper left corners, from 0. */
export function inRows<Some extends Block>(
  blocks: readonly Some[],
  { gap, viewShape }: Rows,
): Array<Point & { block: Some }> {
  const area = blocks.reduce((sum, { width, height }) => sum + (width + gap.across) * (height + gap.down), 0);
  const most = SPARE * Math.sqrt(area * viewShape);
  const at = { x: 0, y: 0 };
  let rowHeight = 0;
  return blocks.map((block) => {
    if (at.x > 0 && at.x + block.width > most) {
      at.x = 0;
      at.y += rowHeight + gap.down;
      rowHeight = 0;
    }
    const place = { block, ...at };
    at.x += block.width + gap.across;
    rowHeight = Math.max(rowHeight, block.height);
    return place;
  });
}
