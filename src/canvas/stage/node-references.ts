import type { CanvasState } from '../../contract/canvas-state';
import { followersOf } from '../../contract/followers';
import { isRecord } from '../../contract/plain';
import { registerSection } from './state-sections';

/** What the canvas remembers of single nodes: the style anchor's id, and by room the node that the room goes by. */
export interface NodeReferences {
  readonly anchor: string | null;
  readonly rooms: Readonly<CanvasState['rooms']>;
}

const NONE: NodeReferences = { anchor: null, rooms: {} };

/** Replaced as a whole, never patched: an undo step keeps what was there. */
let references = NONE;

const anchorFollowers = followersOf<[ids: ReadonlySet<string>]>('the style anchor');

/** `run` is told the id of the node that was the anchor, and of the one that is. */
export const followAnchor = anchorFollowers.follow;

export function startNodeReferences(): void {
  registerSection({
    key: 'anchor',
    read: (anchor) => setNodeReferences({ ...references, anchor: anchor ?? null }),
    write: () => references.anchor,
    reset: () => setNodeReferences({ ...references, anchor: null }),
  });
  registerSection({
    key: 'rooms',
    read: (rooms) => setNodeReferences({ ...references, rooms: rooms ?? {} }),
    write: () => ({ ...references.rooms }),
    reset: () => setNodeReferences({ ...references, rooms: {} }),
  });
}

export function nodeReferences(): NodeReferences {
  return references;
}

export function setNodeReferences(next: NodeReferences): void {
  const ids = new Set([references.anchor, next.anchor].filter((id) => id !== null));
  const isSame = references.anchor === next.anchor;
  references = next;
  if (!isSame) anchorFollowers.tell(ids);
}

/** Whether results go by this node's look where their room has none of its own. */
export function isAnchor({ vdId }: { vdId: string }): boolean {
  return vdId === references.anchor;
}

/** Whether a room goes by this node's look. */
export function isRoomReference({ vdId }: { vdId: string }): boolean {
  return Object.values(references.rooms).some((reference) => isRecord(reference) && reference.nodeId === vdId);
}

/** What pointed to one of these nodes goes back to what it was in `earlier`, or to nothing. */
export function clearNodeReferences(ids: ReadonlySet<string>, earlier = NONE): void {
  const pointsThere = (reference: unknown) => isRecord(reference) && ids.has(String(reference.nodeId));
  const rooms = Object.entries(references.rooms).flatMap(([room, reference]) => {
    if (!pointsThere(reference)) return [[room, reference]];
    return Object.hasOwn(earlier.rooms, room) ? [[room, earlier.rooms[room]]] : [];
  });
  const { anchor } = references;
  setNodeReferences({
    anchor: anchor !== null && ids.has(anchor) ? earlier.anchor : anchor,
    rooms: Object.fromEntries(rooms),
  });
}
