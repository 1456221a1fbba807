import type { Point } from '../../../canvas/stage/view/view';

/** What the feature that keeps the materials of rooms does for the panel of a room. */
interface RoomMaterials {
  /** How many materials of a room are named. */
  count(room: string): number;
  /** Shows them; their node is made near a point where the room has none yet. */
  open(room: string, near: Point): unknown;
}

let registered: RoomMaterials | undefined;

export function registerRoomMaterials(materials: RoomMaterials): void {
  registered = materials;
}

/** Undefined until they have been registered. */
export function roomMaterials(): RoomMaterials | undefined {
  return registered;
}
