import type { Size } from '../../../canvas/stage/media/pictures';
import type { Box } from '../../../canvas/stage/view/box';

interface PictureSpace extends Size {
  /** Between pictures. */
  gap: number;
  /** What each picture has below it, such as a caption. */
  strip: number;
  /** Nothing else stands beside them: what they leave free there looks like a mistake. */
  isAlone?: boolean;
}

interface Placed extends Size {
  /** A place for each picture, from the corner of them all. */
  boxes: Box[];
}

export interface Arranged extends Placed {
  /** How large the pictures are seen, less what they leave free beside them. */
  worth: number;
}

/** How much a hole counts against the same area of pictures. */
const HOLE = 0.5;

const NOTHING: Arranged = { boxes: [], width: 0, height: 0, worth: Number.NEGATIVE_INFINITY };

/** Edges that are closer than this part of the whole height are to be level: beside each other, they look like a mistake. */
const NEARLY_LEVEL = 0.09;

/** No picture is so many times higher than another. In columns, one can stand beside two. */
const MOST_UNEVEN = { rows: 2.1, columns: 2.4 };

/**
 * Places for pictures of these shapes, their width for their height, in their order. They stand in rows of the same width or
 * in columns of the same height; nothing is cut off, and of all ways to part them, the one that shows them largest is taken.
 */
export function arrangePictures(shapes: readonly number[], space: PictureSpace): Arranged {
  const arranged = partings(shapes)
    .flatMap((parts) => [
      { ...inRows(parts, space), uneven: MOST_UNEVEN.rows },
      { ...inColumns(parts, space), uneven: MOST_UNEVEN.columns },
    ])
    .filter(({ boxes }) => boxes.every(({ width, height }) => width > 0 && height > 0))
    .map((placed) => ({ ...placed, worth: worthOf(placed, space) }));
  const even = arranged.filter(({ boxes, height, uneven }) => unevenness(boxes) <= uneven && isLevel(boxes, height));
  return (even.length > 0 ? even : arranged).reduce((best, next) => (next.worth > best.worth ? next : best), NOTHING);
}

function worthOf({ boxes, width, height }: Placed, space: PictureSpace): number {
  const hole = space.isAlone ? (space.width - width) * height : 0;
  return sumOf(boxes, (box) => box.width * box.height) - HOLE * hole;
}

/** All ways to part a list into runs. Each bit says whether a new one begins there. */
function partings(shapes: readonly number[]): number[][][] {
  return Array.from({ length: 2 ** Math.max(0, shapes.length - 1) }, (_, bits) => {
    const parts: number[][] = [];
    for (const [place, shape] of shapes.entries()) {
      if (place === 0 || bits & (1 << (place - 1))) parts.push([]);
      parts.at(-1)?.push(shape);
    }
    return parts;
  });
}

function inRows(rows: readonly number[][], { width, height, gap, strip }: PictureSpace): Placed {
  // Of a row, only what is between its pictures does not grow with it. All are as wide as still lets them fit below each other.
  const sums = rows.map((row) => sumOf(row, (shape) => shape));
  const between = rows.length * strip + (rows.length - 1) * gap;
  const gaps = rows.map((row) => (row.length - 1) * gap);
  const forGaps = sumOf(rows.keys(), (row) => (gaps[row] ?? 0) / (sums[row] ?? 1));
  const wide = Math.min(width, (height - between + forGaps) / sumOf(sums, (sum) => 1 / sum));
  const boxes: Box[] = [];
  let y = 0;
  for (const [place, row] of rows.entries()) {
    const high = (wide - (gaps[place] ?? 0)) / (sums[place] ?? 1);
    let x = 0;
    for (const shape of row) {
      boxes.push({ x, y, width: high * shape, height: high });
      x += high * shape + gap;
    }
    y += high + strip + gap;
  }
  return { boxes, width: wide, height: y - gap };
}

function inColumns(columns: readonly number[][], { width, height, gap, strip }: PictureSpace): Placed {
  const sums = columns.map((column) => sumOf(column, (shape) => 1 / shape));
  const gaps = columns.map((column) => column.length * strip + (column.length - 1) * gap);
  const forGaps = sumOf(columns.keys(), (column) => (gaps[column] ?? 0) / (sums[column] ?? 1));
  const high = Math.min(height, (width - (columns.length - 1) * gap + forGaps) / sumOf(sums, (sum) => 1 / sum));
  const boxes: Box[] = [];
  let x = 0;
  for (const [place, column] of columns.entries()) {
    const wide = (high - (gaps[place] ?? 0)) / (sums[place] ?? 1);
    let y = 0;
    for (const shape of column) {
      boxes.push({ x, y, width: wide, height: wide / shape });
      y += wide / shape + strip + gap;
    }
    x += wide + gap;
  }
  return { boxes, width: x - gap, height: high };
}

/** Whether pictures beside each other begin on the same line, or on lines that are clearly apart. */
function isLevel(boxes: readonly Box[], height: number): boolean {
  const tops = boxes.map(({ y }) => y).toSorted((one, other) => one - other);
  return tops.every((top, place) => {
    const apart = top - (tops[place - 1] ?? top);
    return apart < 0.5 || apart > height * NEARLY_LEVEL;
  });
}

function unevenness(boxes: readonly Box[]): number {
  const heights = boxes.map(({ height }) => height);
  return Math.max(...heights) / Math.min(...heights);
}

function sumOf<Item>(items: Iterable<Item>, part: (item: Item) => number): number {
  let sum = 0;
  for (const item of items) sum += part(item);
  return sum;
}
