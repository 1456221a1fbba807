import type { Size } from '../../../canvas/stage/media/pictures';
import type { Box } from '../../../canvas/stage/view/box';

interface RowSpace extends Size {
  /** Between pictures. */
  gap: number;
  /** What each row has below it, such as captions. */
  strip: number;
}

export interface Rows extends Size {
  /** A place for each picture, from the corner of them all. */
  boxes: Box[];
  /** How much of the page the pictures cover. */
  area: number;
}

/** No row is so many times higher than another. */
const MOST_UNEVEN = 2.1;

/**
 * Places for pictures of these shapes, their width for their height, in rows and in their order: those of a row are of the
 * same height, nothing is cut off, and of all ways to part them into rows, the one that shows them largest is taken.
 */
export function arrangeRows(shapes: readonly number[], space: RowSpace): Rows {
  let best: Rows = { boxes: [], width: 0, height: 0, area: 0 };
  for (const rows of partings(shapes)) {
    const arranged = inRows(rows, space);
    if (arranged.area > best.area) best = arranged;
  }
  return best;
}

/** All ways to part a list into rows. Each bit says whether a new row begins there. */
function partings(shapes: readonly number[]): number[][][] {
  const count = 2 ** Math.max(0, shapes.length - 1);
  return Array.from({ length: count }, (_, bits) => {
    const rows: number[][] = [];
    for (const [place, shape] of shapes.entries()) {
      if (place === 0 || bits & (1 << (place - 1))) rows.push([]);
      rows.at(-1)?.push(shape);
    }
    return rows;
  });
}

function inRows(rows: readonly number[][], { width, height, gap, strip }: RowSpace): Rows {
  const sums = rows.map((row) => row.reduce((sum, shape) => sum + shape, 0));
  const heightsFor = (wide: number) => rows.map((row, place) => (wide - gap * (row.length - 1)) / (sums[place] ?? 1));
  // All rows are as wide as the widest that still lets them fit one below the other.
  const between = rows.length * strip + (rows.length - 1) * gap;
  const perWidth = sums.reduce((sum, shape) => sum + 1 / shape, 0);
  const forGaps = rows.reduce((sum, row, place) => sum + (gap * (row.length - 1)) / (sums[place] ?? 1), 0);
  const wide = Math.min(width, (height - between + forGaps) / perWidth);
  const heights = heightsFor(wide);
  const isEven = Math.min(...heights) > 0 && Math.max(...heights) <= Math.min(...heights) * MOST_UNEVEN;

  const boxes: Box[] = [];
  let y = 0;
  let area = 0;
  for (const [place, row] of rows.entries()) {
    const high = heights[place] ?? 0;
    let x = 0;
    for (const shape of row) {
      boxes.push({ x, y, width: high * shape, height: high });
      area += high * high * shape;
      x += high * shape + gap;
    }
    y += high + strip + gap;
  }
  return { boxes, width: wide, height: y - gap, area: isEven ? area : area / 1000 };
}
