import type { Size } from '../../stage/media/pictures';
import type { Point } from '../../stage/view/view';

/**
 * Answers the place of one picture of a width after the other, each in the shortest of so many columns that all of them have
 * about the view's shape, which is given as its width for its height. Upright ones among many would tear holes into rows.
 */
export function inColumns(
  { count, width, averageHeight }: { count: number; width: number; averageHeight: number },
  { gap, viewShape }: { gap: number; viewShape: number },
): (picture: Pick<Size, 'height'>) => Point {
  const columns = Math.round(Math.sqrt((count * viewShape * (averageHeight + gap)) / (width + gap)));
  const bottoms = Array.from({ length: Math.max(2, columns) }, () => 0);
  return ({ height }) => {
    const y = Math.min(...bottoms);
    const column = bottoms.indexOf(y);
    bottoms[column] = y + height + gap;
    return { x: column * (width + gap), y };
  };
}
