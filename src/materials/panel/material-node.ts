import type { Card } from '../../canvas/cards/card';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { camerasAt } from '../../generation/cameras';
import type { SlotKey } from '../store/slots';
import { UNNAMED_ROOM } from '../store/store';

/** Shows the materials of its room, which several nodes can share, and gives them to generators. */
export type MaterialNode = Card<{
  vdRoom: string;
  /** The surface that was last worked on; it takes pictures that are meant for none. */
  vdMaterialSlot?: SlotKey;
  /** The last words on what was recognised. */
  vdMaterialHint?: string;
}>;

/** The pictures of a room in which materials are recognised. */
const MOST_PICTURES = 4;

export function isMaterialNode(node: CanvasNode | null | undefined): node is MaterialNode {
  return node?.vdType === 'material';
}

export function roomOf({ vdRoom }: Pick<CanvasNode, 'vdRoom'>): string {
  return vdRoom || UNNAMED_ROOM;
}

/** The pictures of the room that are connected, in their order; a mark tool stands for those that it marks. */
export function materialReferenceNodes(node: CanvasNode): CanvasNode[] {
  return camerasAt(node, 'reference', MOST_PICTURES).nodes;
}
