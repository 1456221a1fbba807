import { hasOwnRefs, type ImageRef, type MaterialEntry, type MaterialSet, orderedSurface } from '../store/entries';
import { MATERIAL_SLOTS } from '../store/slots';

/** What the picture for the whole room is called. */
export const COMMON = '通用材质';

/** A picture that stands for a material. */
export interface MaterialReferenceEntry {
  /** Its place among all of the room, counted from 1: so it is called on the sheet and in the prompt. */
  number: number;
  label: string;
  name: string;
  ref: ImageRef;
  /** Missing for the picture that stands for the whole room. */
  entry?: MaterialEntry;
}

/** The pictures of a room's materials in their order. */
export function materialReferenceEntries(set: MaterialSet): MaterialReferenceEntry[] {
  if (!hasOwnRefs(set)) {
    const { reference: ref } = set;
    return ref ? [{ number: 1, label: COMMON, name: '材质参考', ref }] : [];
  }
  return MATERIAL_SLOTS.flatMap(({ key }) => {
    const entry = set[key];
    if (!entry?.ref) return [];
    const label = orderedSurface(key, entry);
    return [{ label, name: entry.name?.trim() || label, ref: entry.ref, entry }];
  }).map((each, place) => ({ ...each, number: place + 1 }));
}
