import { isComparableNode } from '../../canvas/editing/selection/selection';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { camerasAt } from '../../generation/cameras';

/** How many renderings are looked at together. */
export const MOST_SOURCES = 8;

/** The renderings that a list is made from, in the order in which they were connected; of a generator, those that it has made last. */
export function softInputSources(node: CanvasNode): CanvasNode[] {
  return camerasAt(node, 'image', Infinity).nodes.filter(isComparableNode).slice(0, MOST_SOURCES);
}
