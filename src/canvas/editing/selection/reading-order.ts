import type { CanvasNode } from '../../stage/canvas-node';
import { type Box, fastVisualNodeRect } from '../../stage/view/boxes';

/** Boxes whose tops differ by no more than this stand in one row, however low they are. */
const ROW_TOLERANCE = 24;
/** How much the tops of boxes in one row may differ, as a part of the lower one's height. */
const ROW_SHARE = 0.45;

/** The nodes in reading order: row by row, each from the left; in columns, where no rows are, by their upper edges. */
export function spatialSelectionOrder(nodes: readonly CanvasNode[]): CanvasNode[] {
  return asRead(nodes.map((node) => ({ node, ...fastVisualNodeRect(node) }))).map(({ node }) => node);
}

/** The same for boxes. */
export function asRead<Some extends Box>(boxes: readonly Some[]): Some[] {
  return boxes.toSorted(standInColumns(boxes) ? fromTheTop : inReadingOrder);
}

/** Whether they have one width and stand below one another, as many pictures do that came together. */
function standInColumns(boxes: readonly Box[]): boolean {
  const edges = new Set(boxes.map(({ x, width }) => `${Math.round(x)} ${Math.round(width)}`));
  const widths = new Set(boxes.map(({ width }) => Math.round(width)));
  return widths.size === 1 && 2 * edges.size <= boxes.length;
}

function fromTheTop(one: Box, other: Box): number {
  return Math.round(one.y) - Math.round(other.y) || one.x - other.x;
}

function inReadingOrder(one: Box, other: Box): number {
  const tolerance = Math.max(ROW_TOLERANCE, ROW_SHARE * Math.min(one.height, other.height));
  return Math.abs(one.y - other.y) > tolerance ? one.y - other.y : one.x - other.x;
}
