import type { EdgeRecord } from '../../contract/canvas-state';
import { pushUndoCommand } from '../engine/history/history';
import type { CanvasNode } from '../engine/node-kinds';
import { graphPortForConnection, toolPictures } from './connection-rules';
import { connect, disconnect, graphStore, reconnect } from './open-graph';

/**
 * Connects two nodes at the named input, or at the one that the rules choose. Null when there is none, or when they are
 * connected there already; throws what speaks against it. The caller ends the change, and makes an undo step of it.
 */
export function createGraphEdge(
  from: CanvasNode,
  to: CanvasNode,
  role = 'flow',
  port = graphPortForConnection(from, to),
): Readonly<EdgeRecord> | null {
  if (from === to || !port) return null;
  const hasPicture = to.vdType === 'tool' && port === 'image' && graphStore().inputCount(to.vdId, port) > 0;
  if (hasPicture && toolPictures(to) === 1) return null;
  return connect({ from: from.vdId, to: to.vdId, port, role });
}

/**
 * Takes edges off the canvas as one undo step, and answers how many; the caller ends the change. `cameBack` is told whenever
 * they are there again.
 */
export function removeEdges(isLeaving: (edge: Readonly<EdgeRecord>) => boolean, cameBack = () => {}): number {
  let removed = disconnect(isLeaving);
  const ids = new Set(removed.map(({ item }) => item.id));
  const undo = () => {
    reconnect(removed);
    cameBack();
  };
  const redo = () => {
    removed = disconnect(({ id }) => ids.has(id));
  };
  if (ids.size) pushUndoCommand({ undo, redo });
  return ids.size;
}
