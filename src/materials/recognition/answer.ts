import { clamp } from '../../contract/numbers';
import { completeObjects, countedIn, numberIn } from '../../providers/requests/found-objects';
import { normalizeMaterialCategory } from '../store/categories';
import { hexColour } from '../store/entries';
import { MATERIAL_SLOTS, type SlotKey } from '../store/slots';

/** A material that was found in pictures of a room. */
export interface FoundMaterial {
  slot: SlotKey;
  name: string;
  /** As `#rrggbb`; empty when none was named. */
  color: string;
  /** The picture in which it is seen best, counted from 0, and where; missing when that is not known. */
  spot?: { picture: number; box: Box };
}

/** In shares of the picture. */
export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Below that, the model has guessed. */
const LEAST_CONFIDENCE = 0.35;

const LONGEST_NAME = 40;

/** A box that shows next to nothing, or nearly all of the picture, shows no material. */
const AREA = { least: 0.002, most: 0.92 };

const ALIASES: Readonly<Record<string, SlotKey>> = { 抱枕: 'cushion', light: 'lighting' };

/** What a model has found in so many pictures: each surface once. Fails where it has answered in words alone. */
export function foundMaterials(answer: string, pictures: number): FoundMaterial[] {
  const { objects } = completeObjects(answer);
  if (objects.length === 0 && !/\[\s*]/.test(answer)) throw new Error('模型没有返回可解析的材质 JSON');
  const { first, scale } = countedIn(objects);
  const found = new Map<SlotKey, FoundMaterial>();
  for (const { key, name, color, confidence, image, box } of objects) {
    const slot = normalizeMaterialKey(key);
    if (!slot || found.has(slot) || (typeof confidence === 'number' && confidence < LEAST_CONFIDENCE)) continue;
    const called = typeof name === 'string' ? [...name.trim()].slice(0, LONGEST_NAME).join('') : '';
    if (!called) continue;
    found.set(slot, {
      slot,
      name: normalizeMaterialCategory(slot, called),
      color: typeof color === 'string' && color.startsWith('#') ? hexColour(color) : '',
      spot: spotOf(pictures === 1 ? 0 : numberIn(image) - first, boxOf(box, scale), pictures),
    });
  }
  return [...found.values()];
}

/** The surface that a model means; it cannot mean the one that the user names. */
function normalizeMaterialKey(value: unknown): SlotKey | undefined {
  const wanted = String(value ?? '')
    .trim()
    .toLowerCase();
  const slot = MATERIAL_SLOTS.find(({ key, label }) => key !== 'custom' && (key === wanted || label === wanted));
  return slot?.key ?? (Object.hasOwn(ALIASES, wanted) ? ALIASES[wanted] : undefined);
}

function spotOf(picture: number, box: Box | undefined, pictures: number): FoundMaterial['spot'] {
  return box && Number.isInteger(picture) && picture >= 0 && picture < pictures ? { picture, box } : undefined;
}

/** Undefined for one in pixels, too: how many the model has seen is not known. */
function boxOf(corners: unknown, scale: number): Box | undefined {
  const edges = Array.isArray(corners) && scale ? corners.map((value) => Number(value) / scale) : [];
  if (edges.length !== 4 || !edges.every(Number.isFinite)) return undefined;
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = edges.map((value) => clamp(value, 0, 1));
  const box = { left: Math.min(x1, x2), top: Math.min(y1, y2), right: Math.max(x1, x2), bottom: Math.max(y1, y2) };
  const area = (box.right - box.left) * (box.bottom - box.top);
  return area >= AREA.least && area <= AREA.most ? box : undefined;
}
