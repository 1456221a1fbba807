import type Konva from 'konva';
import type { CanvasNode } from '../canvas-node';

/** The user moves a copy of the node: it is seen all the same, only elsewhere. */
export const IN_HAND = 'in the hand';

/** A panel on the page stands in the place of the node's card. */
export const AS_PANEL = 'seen as a panel';

/** Why each node is hidden now. */
const reasons = new WeakMap<Konva.Node, Set<string>>();

/** Hides a node until it is shown for the same reason: it is seen when none is left. */
export function hideNode(node: CanvasNode, reason: string): void {
  reasons.set(node, (reasons.get(node) ?? new Set()).add(reason));
  update(node);
}

export function showNode(node: CanvasNode, reason: string): void {
  if (reasons.get(node)?.delete(reason)) update(node);
}

export function isHiddenFor(node: Konva.Node, reason: string): boolean {
  return !!reasons.get(node)?.has(reason);
}

/** Whether the user sees the node, in its place or in the hand. */
export function isSeen(node: CanvasNode): boolean {
  const why = reasons.get(node);
  return !why?.size || (why.size === 1 && why.has(IN_HAND));
}

function update(node: CanvasNode): void {
  const isVisible = !reasons.get(node)?.size;
  if (node.visible() !== isVisible) node.visible(isVisible);
}
