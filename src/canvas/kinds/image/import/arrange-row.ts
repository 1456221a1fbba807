import { columnsFor, inColumns } from '../../../editing/arranging/columns';
import { NODE_CARD_H } from '../../../stage/constants';
import type { Size } from '../../../stage/media/pictures';
import { type Box, unionOf } from '../../../stage/view/boxes';
import type { Point } from '../../../stage/view/view';
import { cardWidth, type ImageNode } from '../image-node';

/** Between two pictures, in world units. */
const GAP = 40;

/** A picture narrower than half its height, such as a long screenshot, is a strip. */
const STRIP = 0.5;

/** How many pictures are a row, and how many are two columns that can still be looked at together. */
const MOST_IN = { row: 3, twoColumns: 8 };

export interface Expected {
  count: number;
  /** Those of the pictures that are known: enough of them to settle the width of a column. */
  sizes: readonly Size[];
  /** How wide the view is for its height. */
  viewShape: number;
}

/**
 * Lays new pictures out side by side, the first of them centred on a world point: up to three in a row, as high as they
 * are; more in columns of one width, and many in as many columns as give them the view's shape. Each picture that comes
 * gets its place and its size for good, and one that fails leaves no gap.
 */
export function arrangeRow(expected: Expected, centre: Point): (image: ImageNode) => void {
  const nextBox = arrangement(expected);
  let corner: Point | undefined;
  return (image) => {
    const { x, y, width, height, scale } = nextBox(image.size());
    corner ??= { x: centre.x - width / 2, y: centre.y - height / 2 };
    // As it will be stored.
    image.position({ x: Math.round(corner.x + x), y: Math.round(corner.y + y) });
    image.scale({ x: scale, y: scale });
  };
}

/** How large all of them together will be, and the first one. */
export function extentOf(expected: Expected): Size & { first: Size } {
  const { count, sizes } = expected;
  const nextBox = arrangement(expected);
  const boxes = Array.from({ length: count }, (_, place) => {
    const { width, height } = sizes[place % sizes.length] ?? { width: 1, height: 1 };
    return nextBox({ width: cardWidth(width, height), height: NODE_CARD_H });
  });
  const { width, height } = unionOf(boxes) ?? { width: 0, height: 0 };
  return { width, height, first: boxes[0] ?? { width, height } };
}

/** Answers the place and the size of one card after the other, from the corner of the first on. */
function arrangement(expected: Expected): (card: Size) => Box & { scale: number } {
  const isRow = expected.sizes.length === 0 || expected.count <= MOST_IN.row;
  const shared = isRow ? undefined : columnWidth(expected.sizes);
  const nextPlace = shared ? inColumns(columnsOf(expected, shared), { width: shared, gap: GAP }) : inRow();
  return (card) => {
    const scale = shared ? shared / card.width : 1;
    const size = { width: card.width * scale, height: card.height * scale };
    return { ...nextPlace(size), ...size, scale };
  };
}

/** Answers the place of one picture after the other, side by side. */
function inRow(): (size: Size) => Point {
  let next = 0;
  return ({ width }) => {
    const x = next;
    next += width + GAP;
    return { x, y: 0 };
  };
}

/** That of the narrowest card. Next to a strip, every photograph would be a stamp: it counts only among its like. */
function columnWidth(sizes: readonly Size[]): number {
  const measures = sizes.filter(({ width, height }) => width >= STRIP * height);
  return Math.min(...(measures.length ? measures : sizes).map(({ width, height }) => cardWidth(width, height)));
}

function columnsOf({ count, sizes, viewShape }: Expected, width: number): number {
  if (count <= MOST_IN.twoColumns) return 2;
  const heights = sizes.map((size) => (width * size.height) / size.width);
  const averageHeight = heights.reduce((sum, each) => sum + each, 0) / heights.length;
  return columnsFor({ count, width, averageHeight }, { gap: GAP, viewShape });
}
