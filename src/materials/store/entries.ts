import { amount, number, text } from '../../canvas/cards/record-fields';
import { clamp } from '../../contract/numbers';
import { isRecord } from '../../contract/plain';
import { parseColour } from '../../providers/colours/palette';
import { MATERIAL_SLOTS, type SlotKey } from './slots';

/** A picture of the project that shows a material. */
export interface ImageRef {
  /** The name of the stored file. */
  src: string;
  name: string;
  /** In pixels; 0 where they are not known. */
  w: number;
  h: number;
  /** When it was set, in milliseconds since 1970. */
  at: number;
  /** The name of the material that was recognised in it: under another one, it does not count. */
  shows?: string;
}

/** The material of one surface. */
export interface MaterialEntry {
  /** As it is being written: a blank at the end can be followed by the next word. */
  name?: string;
  /** Its name as it was recognised: it says nothing of another picture. */
  found?: string;
  /** Which surface it is, where the slot itself does not say it. */
  surfaceLabel?: string;
  ref?: ImageRef;
  /** The tone that the picture has, or is to have. */
  color?: string;
  /** The picture is shown and sent in that tone. */
  tintFollow?: boolean;
  tintStrength?: number;
  tintHue?: number;
  tintSaturation?: number;
  tintLightness?: number;
}

/** The materials of a room. */
export type MaterialSet = Partial<Record<SlotKey, MaterialEntry>> & {
  /** Stands for all surfaces as long as none has a picture of its own. */
  reference?: ImageRef;
};

const USUAL_STRENGTH = 0.72;

/** What a picture is tinted with when it has just come. */
export const UNTINTED = { tintFollow: false, tintHue: 0, tintSaturation: 1, tintLightness: 0 } as const;

/** A set as it was stored, where anything can stand. */
export function readMaterialSet(stored: Record<string, unknown>): MaterialSet {
  const own = (key: string) => (Object.hasOwn(stored, key) ? stored[key] : undefined);
  const set: MaterialSet = { reference: readImageRef(own('reference')) };
  for (const { key } of MATERIAL_SLOTS) {
    const entry = own(key);
    if (isRecord(entry)) set[key] = readEntry(entry);
  }
  return set;
}

function readEntry(entry: Record<string, unknown>): MaterialEntry {
  const { found, surfaceLabel, color, tintFollow } = entry;
  const [name, ref] = [text(entry.name), readImageRef(entry.ref)];
  const isRenamed = ref?.shows !== undefined && ref.shows !== name?.trim();
  return {
    name,
    ...(typeof found === 'string' && { found }),
    surfaceLabel: text(surfaceLabel),
    ref: isRenamed ? undefined : ref,
    color: isRenamed ? '' : hexColour(text(color)),
    tintFollow: tintFollow === true,
    tintStrength: number(entry.tintStrength),
    tintHue: number(entry.tintHue),
    tintSaturation: number(entry.tintSaturation),
    tintLightness: number(entry.tintLightness),
  };
}

/** As fields for colours take it; empty for what is none. */
export function hexColour(value = ''): string {
  return parseColour(value) ? `#${value.trim().replace('#', '').toLowerCase()}` : '';
}

function readImageRef(value: unknown): ImageRef | undefined {
  if (!isRecord(value) || typeof value.src !== 'string' || !value.src) return undefined;
  const { src, name, w, h, at, shows } = value;
  return {
    src,
    name: text(name) ?? '',
    w: amount(w) ?? 0,
    h: amount(h) ?? 0,
    at: amount(at) ?? 0,
    ...(typeof shows === 'string' && { shows }),
  };
}

/** What a surface is called; `entry` says it for the one that the user names. */
export function materialSlotLabel(slot: SlotKey, entry?: MaterialEntry): string {
  const label = MATERIAL_SLOTS.find(({ key }) => key === slot)?.label ?? '材质';
  return (slot === 'custom' && entry?.surfaceLabel?.trim()) || label;
}

/** What a surface is called where it is ordered. A material for none in particular is not meant for large ones. */
export function orderedSurface(slot: SlotKey, entry?: MaterialEntry): string {
  return slot === 'custom' && !entry?.surfaceLabel?.trim() ? '局部点缀' : materialSlotLabel(slot, entry);
}

/** The picture that stands for a surface. */
export function materialSlotRef(set: MaterialSet, slot: SlotKey): ImageRef | undefined {
  return set[slot]?.ref ?? (hasOwnRefs(set) ? undefined : set.reference);
}

export function hasOwnRefs(set: MaterialSet): boolean {
  return MATERIAL_SLOTS.some(({ key }) => set[key]?.ref);
}

/** How many surfaces have a named material. */
export function namedMaterials(set: MaterialSet | null): number {
  return MATERIAL_SLOTS.filter(({ key }) => set?.[key]?.name?.trim()).length;
}

export function materialTintStrength(entry?: MaterialEntry): number {
  return clamp(entry?.tintStrength ?? USUAL_STRENGTH, 0.05, 1);
}

/** What the user has set beside the tone. */
export function materialTintAdjustments(entry?: MaterialEntry) {
  return {
    hueShift: clamp(entry?.tintHue ?? 0, -180, 180),
    saturation: clamp(entry?.tintSaturation ?? 1, 0, 2),
    lightnessOffset: clamp(entry?.tintLightness ?? 0, -0.5, 0.5),
  };
}

/** Whether the picture of a surface is shown in another tone than its own. */
export function materialTintActive(entry?: MaterialEntry): boolean {
  return !!entry?.ref && !!entry.color && !!entry.tintFollow;
}
