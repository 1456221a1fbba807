import { isComparableNode } from '../../canvas/editing/selection/selection';
import { picturesAt } from '../../canvas/graph/connected';
import type { CanvasNode } from '../../canvas/stage/node-kinds';

/** How many renderings are looked at together. */
export const MOST_SOURCES = 8;

/** The renderings that a list is made from, in the order in which they were connected; of a generator, those that it has made last. */
export function softInputSources(node: CanvasNode): CanvasNode[] {
  return picturesAt(node, 'image').filter(isComparableNode).slice(0, MOST_SOURCES);
}
