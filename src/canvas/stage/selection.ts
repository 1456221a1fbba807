import { followersOf } from '../../contract/followers';
import type { CanvasNode } from './canvas-node';

/** The selected nodes in the order in which they were selected: it says which of two pictures is the reference. */
let selectionOrder: CanvasNode[] = [];

const followers = followersOf('the selection');

/** The selected nodes that are still on the stage, in the order of their selection. */
export function selection(): CanvasNode[] {
  const isThere = (node: CanvasNode) => !!node.getStage();
  // With thousands selected, a new list for each question would keep the memory busy.
  if (!selectionOrder.every(isThere)) selectionOrder = selectionOrder.filter(isThere);
  return [...selectionOrder];
}

/** Makes these nodes the selection. How they look selected, and who may be, is decided by the caller. */
export function changeSelection(nodes: readonly CanvasNode[]): void {
  selectionOrder = [...nodes];
  followers.tell();
}

/** `run` is called whenever a selection has been made, the same one included. */
export const followSelection = followers.follow;
