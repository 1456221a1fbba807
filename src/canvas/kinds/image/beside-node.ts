import { standInFor } from '../../graph/absent-ends';
import type { CanvasNode } from '../../stage/canvas-node';
import { presentNode } from '../../stage/merged-nodes';
import { nodeById } from '../../stage/node-list';
import type { ProjectScope } from '../../stage/project-scope';
import { fastVisualNodeRect } from '../../stage/view/boxes';
import type { ImageFields } from './add-image';

const GAP = 48;

/**
 * Puts a new picture right of the node that it was made from, in the same room, and connects them where `role` is given.
 * Asked when the picture comes: the node may have been moved, or be gone.
 */
export function besideNode(scope: ProjectScope, node: CanvasNode, role?: string): ImageFields {
  // While the project is not on the canvas, its node is still where it was when it left.
  const near = scope.isOpen() ? (nodeById(node.vdId) ?? standInFor(node.vdId)) : node;
  if (!near) return {};
  const { x, y, width } = fastVisualNodeRect(near);
  const place = { x: Math.round(x + width + GAP), y: Math.round(y), room: roomNow(scope, node) };
  return role ? { ...place, edge: { from: node.vdId, port: 'source', role } } : place;
}

/** The room that a node is in by now, whatever has become of it. */
export function roomNow(scope: ProjectScope, node: CanvasNode): string {
  const { vdRoom = '' } = (scope.isOpen() && presentNode(node.vdId)) || node;
  return vdRoom;
}
