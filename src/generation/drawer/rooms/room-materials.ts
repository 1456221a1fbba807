import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import type { Point } from '../../../canvas/stage/view/view';

/** What the feature that keeps the materials of rooms does for the recipe panel. */
interface RoomMaterials {
  /** How many materials of a room are named. */
  count(room: string): number;
  /** Shows them; their node is made near a point where the room has none yet. */
  open(room: string, near: Point): unknown;
  /** The room for whose materials a picture stands, by a line to their node; undefined without any. */
  seenIn(picture: CanvasNode): string | undefined;
}

let registered: RoomMaterials | undefined;

export function registerRoomMaterials(materials: RoomMaterials): void {
  registered = materials;
}

/** Undefined until they have been registered. */
export function roomMaterials(): RoomMaterials | undefined {
  return registered;
}
