import type { Size } from '../../stage/media/pictures';
import type { Point } from '../../stage/view/view';

interface Pictures {
  count: number;
  /** All of them have this one. */
  width: number;
  averageHeight: number;
}

/** How many columns give all pictures together about the view's shape, which is its width for its height. */
export function columnsFor(
  { count, width, averageHeight }: Pictures,
  { gap, viewShape }: { gap: number; viewShape: number },
): number {
  return Math.max(2, Math.round(Math.sqrt((count * viewShape * (averageHeight + gap)) / (width + gap))));
}

/**
 * Answers the place of one picture of a width after the other, each in the shortest column. Upright ones would tear holes into
 * rows.
 */
export function inColumns(
  columns: number,
  { width, gap }: { width: number; gap: number },
): (picture: Pick<Size, 'height'>) => Point {
  const bottoms = Array.from({ length: columns }, () => 0);
  return ({ height }) => {
    const y = Math.min(...bottoms);
    const column = bottoms.indexOf(y);
    bottoms[column] = y + height + gap;
    return { x: column * (width + gap), y };
  };
}
