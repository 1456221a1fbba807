import { fedBy } from '../../graph/connected';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { pushUndoCommand } from '../../stage/history/history';
import { nodeById } from '../../stage/node-list';
import { redrawAround } from '../../stage/scene/redrawing-nodes';

/**
 * Writes these fields onto a node as one undo step, and ends the change. Without a message, only what works with the node shows
 * it. What the user has undone after it was `begun` can still be redone.
 */
export function changeFields<Live extends CanvasNode>(
  node: Live,
  after: Partial<Live>,
  message?: string,
  begun?: number,
): void {
  const { vdId: id } = node;
  const names = Object.keys(after) as (keyof Live)[];
  const before = Object.fromEntries(names.map((name) => [name, node[name]]));
  const write = (fields: object) => {
    const live = nodeById(id);
    if (live) redrawAround([live], () => Object.assign(live, fields));
  };
  write(after);
  pushUndoCommand({ undo: () => write(before), redo: () => write(after) }, undefined, begun);
  afterMutation(message, message ? undefined : [node, ...fedBy(node)]);
}
