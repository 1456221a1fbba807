import type { CanvasNode } from '../canvas-node';
import { type Box, fastVisualNodeRect } from '../view/boxes';
import { type Point, rafSync } from '../view/view';
import { redrawAround } from './redrawing-nodes';

/** The nodes that the user drags or scales now. */
let held: ReadonlySet<CanvasNode> = new Set();

/** How far from where they are the dragged ones are seen, in world units. */
let offset: Point = { x: 0, y: 0 };

/** The user takes hold of these nodes; `change` makes them look so. */
export function takeInHand(nodes: Iterable<CanvasNode>, change = () => {}): void {
  const taken = new Set(nodes);
  redrawAround(taken, () => {
    held = taken;
    change();
  });
  rafSync();
}

/** What is in the hand is seen so far from where it is. */
export function moveHand(by: Point): void {
  offset = by;
  rafSync();
}

/** The user lets go; `change` brings the nodes to where they were seen, or leaves them where they are. */
export function emptyHand(change = () => {}): void {
  redrawAround(held, () => {
    held = new Set();
    offset = { x: 0, y: 0 };
    change();
  });
  rafSync();
}

export function nodesInHand(): ReadonlySet<CanvasNode> {
  return held;
}

/** Where the user sees a node, in the world: whatever follows a node is placed by it, in every frame that `followView` tells of. */
export function seenRect(node: CanvasNode): Box {
  const box = fastVisualNodeRect(node);
  return held.has(node) ? { ...box, x: box.x + offset.x, y: box.y + offset.y } : box;
}
