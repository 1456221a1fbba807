import { makeNode } from '../../canvas/editing/making/make-node';
import { revealPersistentNodePanelIfClipped } from '../../canvas/editing/panels/reveal';
import { activeMediaNode } from '../../canvas/editing/selection/selected-media';
import { select } from '../../canvas/editing/selection/selection';
import { canvasNodes } from '../../canvas/stage/node-list';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { selection } from '../../canvas/stage/selection';
import { currentRoom } from '../../canvas/stage/state-sections';
import type { Point } from '../../canvas/stage/view/view';
import { UNNAMED_ROOM } from '../store/store';
import { askRoom } from './ask-room';
import { materialKind } from './material-kind';
import { isMaterialNode, type MaterialNode, roomOf } from './material-node';

/** Makes a node with the materials of a room, near a point or in the middle of the view. */
export function createMaterialNode(room = currentRoom(), near?: Point | null): MaterialNode | null {
  if (!requireProject()) return null;
  return makeNode(materialKind, {
    ...(near && { near }),
    record: { room: room.trim() || UNNAMED_ROOM },
    prefix: 'mat',
    step: '创建空间材质节点',
    message: '已创建空间材质节点',
  });
}

/** Shows the materials of a room: their node is made where the room has none yet. */
export function openMaterials(room: string, near?: Point): void {
  const node = canvasNodes().find((each): each is MaterialNode => isMaterialNode(each) && roomOf(each) === room);
  if (node) editMaterials(node);
  else createMaterialNode(room, near);
}

/**
 * Shows the materials of the room that the selected nodes are in, or of the one that the user works in. Without any, it is
 * asked for.
 */
export async function openMaterialForSelection(): Promise<void> {
  const scope = requireProject();
  const node = activeMediaNode() ?? selection()[0];
  const room = node?.vdRoom || currentRoom() || (scope && (await askRoom()));
  if (!scope?.isOpen()) return;
  if (room) openMaterials(room);
  else say('请先设置空间名称', true);
}

export function editMaterials(node: MaterialNode): void {
  select(node);
  revealPersistentNodePanelIfClipped(node);
}
