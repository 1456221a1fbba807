import type { CanvasNode } from '../../stage/node-kinds';
import { canvasNodes } from '../../stage/node-list';
import { redrawAround } from '../../stage/scene/redrawing-nodes';
import { rafSync } from '../../stage/view/view';

/** Something that takes long begins or ends its work for a node: its edges show it. */
export function setNodeRunning(node: CanvasNode, isRunning: boolean): void {
  redrawAround([node], () => {
    node.vdRunning = isRunning;
  });
  rafSync();
}

/** The nodes on the canvas that something works for. */
export function runningNodes(): CanvasNode[] {
  return canvasNodes().filter((node) => node.vdRunning);
}
