import { type ImageRef, type MaterialEntry, type MaterialSet, materialTintStrength, UNTINTED } from '../store/entries';
import type { SlotKey } from '../store/slots';
import type { FoundMaterial } from './answer';
import { type Crop, CUT_OUT } from './crop';

/** A material that was found, with a picture of it where one could be cut out. */
export interface ReadyMaterial extends FoundMaterial {
  crop?: Crop;
}

/** Whether a found material may be written for a surface, given what the room has there now. */
export type MayFill = (slot: SlotKey, now: MaterialEntry | undefined) => boolean;

/** Only surfaces that say nothing yet are filled by themselves. */
export const isEmptySlot: MayFill = (_slot, now) => !now?.name?.trim() && !now?.ref;

/** The user has asked for it: everything is filled that has not been changed since. A sample of their own stays what it is. */
export function isAsBefore(before: MaterialSet): MayFill {
  return (slot, now) => !isOwn(now?.ref) && JSON.stringify(now) === JSON.stringify(before[slot]);
}

/** Earlier versions did not note what recognition has seen in a picture. */
function isOwn(ref: ImageRef | undefined): boolean {
  return !!ref && ref.shows === undefined && !ref.name.startsWith(CUT_OUT);
}

/** What is to be changed of a room's materials for those that were found in its pictures. */
export function filledMaterials(found: readonly ReadyMaterial[], now: MaterialSet, mayFill: MayFill) {
  const filled: Partial<Record<SlotKey, MaterialEntry>> = {};
  for (const { slot, name, color, crop } of found) {
    const entry = now[slot];
    if (!mayFill(slot, entry)) continue;
    if (entry?.ref) {
      const { ref, tintFollow } = entry;
      // The tone that a picture is to have is the user's choice.
      const tone = color && !tintFollow && { color };
      filled[slot] = { name, found: name, ref: { ...ref, shows: name }, ...tone };
    } else if (crop) {
      const look = {
        ref: { ...crop.ref, shows: name },
        color: color || crop.color,
        tintStrength: materialTintStrength(entry),
      };
      filled[slot] = { name, found: name, ...look, ...UNTINTED };
    } else {
      filled[slot] = { name, found: name };
    }
  }
  return filled;
}
