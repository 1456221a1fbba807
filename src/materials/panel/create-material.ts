import { makeNode } from '../../canvas/editing/making/make-node';
import { revealPersistentNodePanelIfClipped } from '../../canvas/editing/panels/reveal';
import { select } from '../../canvas/editing/selection/selection';
import { canvasNodes } from '../../canvas/stage/node-list';
import { requireProject } from '../../canvas/stage/project-scope';
import { currentRoom } from '../../canvas/stage/state-sections';
import type { Point } from '../../canvas/stage/view/view';
import { UNNAMED_ROOM } from '../store/store';
import { materialKind } from './material-kind';
import { isMaterialNode, type MaterialNode, roomOf } from './material-node';

/** Makes a node with the materials of a room, at a point or in the middle of the view. */
export function createMaterialNode(room = currentRoom(), at?: Point | null): MaterialNode | null {
  if (!requireProject()) return null;
  return makeNode(materialKind, {
    at,
    record: { room: room.trim() || UNNAMED_ROOM },
    prefix: 'mat',
    step: '创建空间材质节点',
    message: '已创建空间材质节点',
  });
}

/** Shows the materials of a room: their node is made where the room has none yet. */
export function openMaterials(room: string, at?: Point): void {
  const node = canvasNodes().find((each): each is MaterialNode => isMaterialNode(each) && roomOf(each) === room);
  if (node) editMaterials(node);
  else createMaterialNode(room, at);
}

export function editMaterials(node: MaterialNode): void {
  select(node);
  revealPersistentNodePanelIfClipped(node);
}
