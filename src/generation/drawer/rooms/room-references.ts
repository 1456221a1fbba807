import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { presentNode } from '../../../canvas/stage/merged-nodes';
import { nodeReferences } from '../../../canvas/stage/node-references';
import { isRecord } from '../../../contract/plain';

/** The picture by whose look the results in a room go. */
interface RoomReference {
  nodeId: string;
  /** When it was set, in milliseconds; 0 where that is not known. */
  time: number;
  /** Results made by it remember this. */
  version: unknown;
}

/** Undefined for a room that has none. */
export function roomReference(room: string): RoomReference | undefined {
  const { rooms } = nodeReferences();
  const stored = Object.hasOwn(rooms, room) ? rooms[room] : undefined;
  if (!isRecord(stored) || typeof stored.nodeId !== 'string') return undefined;
  return { nodeId: stored.nodeId, time: Number(stored.time) || 0, version: stored.version };
}

/** Undefined also when the node has gone. */
export function roomReferenceNode(room: string): CanvasNode | undefined {
  return presentNode(roomReference(room)?.nodeId);
}

/** The node whose look a picture's results take over: that of its room, else the canvas's style anchor. */
export function styleNodeFor(source: CanvasNode): CanvasNode | undefined {
  const node = roomReferenceNode(source.vdRoom ?? '') ?? presentNode(nodeReferences().anchor);
  return node === source ? undefined : node;
}
