import type { Box } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';

type Block = Pick<Box, 'width' | 'height'>;

interface Rows {
  /** Between two blocks of a row, and between two rows. */
  gap: { across: number; down: number };
  /** A row is at least this wide before the next one begins. */
  least?: number;
}

/** Narrower rows would be a tower; wide blocks have wider ones. */
const ROW_WIDTH = { least: 1800, times: 1.8 };

/** Puts blocks side by side in rows, each as high as its tallest. Answers their upper left corners, from 0. */
export function inRows<Some extends Block>(
  blocks: readonly Some[],
  { gap, least = 0 }: Rows,
): Array<Point & { block: Some }> {
  const widest = Math.max(...blocks.map(({ width }) => width));
  const most = Math.max(least, ROW_WIDTH.least, ROW_WIDTH.times * widest);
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
