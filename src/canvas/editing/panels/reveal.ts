import type { CanvasNode } from '../../stage/canvas-node';
import { seenRect } from '../../stage/scene/hand';
import { isWithin } from '../../stage/view/boxes';
import { fitToNodes, focusCanvasNode, moveIntoView } from '../../stage/view/fitting';
import { seenWorld } from '../../stage/view/on-screen';

/** Nearer to the edge of the canvas area, in pixels, a panel counts as cut off. */
const MARGIN = 12;

/** Brings a panel into view that is not seen as a whole; answers whether it had to. */
export function revealPersistentNodePanelIfClipped(node: CanvasNode): boolean {
  if (isWithin(seenRect(node), seenWorld(MARGIN))) {
    moveIntoView(node);
    return false;
  }
  focusCanvasNode(node);
  // At this size it has no room: to see all of it is worth more.
  if (!isWithin(seenRect(node), seenWorld(MARGIN))) fitToNodes([node]);
  return true;
}
