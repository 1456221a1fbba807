import { thumbDataURLFromElement } from '../../canvas/stage/media/previews';
import { getSourcePreviewImage } from '../../canvas/stage/media/runtimes';
import { clamp } from '../../contract/numbers';
import type { Tinting } from '../../providers/colours/palette';
import { tintImage } from '../../providers/colours/reference-analysis';
import {
  type ImageRef,
  type MaterialEntry,
  materialTintActive,
  materialTintAdjustments,
  materialTintStrength,
} from '../store/entries';
import { readPixels } from './reading';

/** How many are kept of each, the latest ones. */
const MOST = 32;

/** By all that makes them what they are. */
const made = new Map<string, Promise<string>>();
const shown = new Map<string, Promise<string>>();

/** A picture in another tone, as a data URL; empty when it cannot be made. */
function tintedMaterialReferenceDataURL(
  source: string,
  color: string,
  strength: number,
  wanted = 768,
  adjustments: Tinting = {},
): Promise<string> {
  const edge = clamp(Math.round(wanted), 128, 1024);
  const key = JSON.stringify([source, color, strength.toFixed(2), edge, adjustments]);
  return kept(made, key, async () => {
    const pixels = await readPixels(source, edge);
    return tintImage(pixels, { color, strength, ...adjustments });
  });
}

/** What panels show of a material, as a data URL: the same promise for the same picture, which is not taken away then. */
export function materialPictureURL(ref: ImageRef, entry: MaterialEntry | undefined, edge: number): Promise<string> {
  if (materialTintActive(entry)) return tintedPicture(ref, entry, edge);
  return plainPictureURL(ref.src, edge);
}

/** What panels show of a picture as it is, as a data URL: the same promise for the same picture. */
export function plainPictureURL(src: string, edge: number): Promise<string> {
  return kept(shown, `${edge} ${src}`, async () => {
    const picture = await getSourcePreviewImage(src, edge);
    return picture ? thumbDataURLFromElement(picture, edge, 0.9) : '';
  });
}

/** A picture in the tone that the user has set for it. */
export function tintedPicture({ src }: ImageRef, entry: MaterialEntry | undefined, edge: number): Promise<string> {
  const adjustments = materialTintAdjustments(entry);
  return tintedMaterialReferenceDataURL(src, entry?.color ?? '', materialTintStrength(entry), edge, adjustments);
}

/** What has been made already, or is being made. One that fails may be there the next time. */
function kept(known: Map<string, Promise<string>>, key: string, make: () => Promise<string>): Promise<string> {
  const present = known.get(key);
  if (present) return present;
  const making = make().catch((failure) => {
    console.warn('[materials] a picture cannot be shown', failure);
    known.delete(key);
    return '';
  });
  known.set(key, making);
  for (const oldest of known.keys()) {
    if (known.size <= MOST) break;
    known.delete(oldest);
  }
  return making;
}
