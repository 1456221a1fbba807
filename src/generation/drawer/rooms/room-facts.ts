import { pictureName } from '../../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { canvasNodes } from '../../../canvas/stage/node-list';
import { currentRoom } from '../../../canvas/stage/state-sections';
import { isVariantNode } from '../../variants/variant-node';
import { roomReference, roomReferenceNode } from './room-references';

/** What the panel says of the room of the selected nodes. */
export interface RoomFacts {
  /** That of the first one, else the one that is worked in; empty without any. */
  room: string;
  /** The first one belongs to no room, though one is worked in. */
  isUnassigned: boolean;
  /** They belong to several. */
  isMixed: boolean;
  reference?: {
    node: CanvasNode;
    label: string;
    /** When it was set; 0 where that is not known. */
    time: number;
    /** Results made by it as it is, and by what it was before. */
    used: number;
    stale: number;
  };
}

export function roomFacts([first, ...others]: readonly CanvasNode[]): RoomFacts {
  const room = first?.vdRoom || currentRoom();
  const rooms = new Set([first, ...others].flatMap((node) => node?.vdRoom || []));
  const node = roomReferenceNode(room);
  return {
    room,
    isUnassigned: !first?.vdRoom && room !== '',
    isMixed: rooms.size > 1,
    ...(node && {
      reference: { node, label: styleNameOf(node) || pictureName(node) || '参考图', ...useOf(room, node) },
    }),
  };
}

/** The style that a node's results were made in; empty for other nodes. */
export function styleNameOf(node: CanvasNode | undefined): string {
  return isVariantNode(node) ? node.vdStyleName : '';
}

function useOf(room: string, reference: CanvasNode) {
  const { version, time = 0 } = roomReference(room) ?? {};
  const versions = canvasNodes().flatMap((node) =>
    isVariantNode(node) && node !== reference && node.vdRoom === room && node.vdRefVersion ? [node.vdRefVersion] : [],
  );
  const used = versions.filter((each) => each === version).length;
  return { time, used, stale: versions.length - used };
}
