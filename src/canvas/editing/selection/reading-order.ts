import type { CanvasNode } from '../../stage/node-kinds';
import { type Box, fastVisualNodeRect } from '../../stage/view/boxes';

/** Boxes whose tops differ by no more than this stand in one row, however low they are. */
const ROW_TOLERANCE = 24;
/** The same as a part of the lower box's height. */
const ROW_SHARE = 0.45;

/** The nodes in reading order: row by row, each from the left. */
export function spatialSelectionOrder(nodes: readonly CanvasNode[]): CanvasNode[] {
  return nodes
    .map((node) => ({ node, box: fastVisualNodeRect(node) }))
    .sort((one, other) => inReadingOrder(one.box, other.box))
    .map(({ node }) => node);
}

function inReadingOrder(one: Box, other: Box): number {
  const tolerance = Math.max(ROW_TOLERANCE, ROW_SHARE * Math.min(one.height, other.height));
  return Math.abs(one.y - other.y) > tolerance ? one.y - other.y : one.x - other.x;
}
