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

const MOST = 32;

/** The latest, the first that was made first, by all that makes them what they are. */
const made = new Map<string, Promise<string>>();

/** A picture in another tone, as a data URL; empty when it cannot be made. */
export function tintedMaterialReferenceDataURL(
  source: string,
  color: string,
  strength: number,
  wanted = 768,
  adjustments: Tinting = {},
): Promise<string> {
  const edge = clamp(Math.round(wanted), 128, 1024);
  const key = JSON.stringify([source, color, strength.toFixed(2), edge, adjustments]);
  const known = made.get(key);
  if (known) return known;
  const making = readPixels(source, edge)
    .then((pixels) => tintImage(pixels, { color, strength, ...adjustments }))
    .catch((failure) => {
      console.warn('[materials] a picture could not be tinted', failure);
      // It may be there the next time.
      made.delete(key);
      return '';
    });
  made.set(key, making);
  for (const oldest of made.keys()) {
    if (made.size <= MOST) break;
    made.delete(oldest);
  }
  return making;
}

/** The picture of a material as it is sent, as a data URL; empty when it cannot be read. */
export async function materialPictureURL(
  ref: ImageRef,
  entry: MaterialEntry | undefined,
  edge: number,
): Promise<string> {
  const tinted = materialTintActive(entry) && (await tintedPicture(ref, entry, edge));
  if (tinted) return tinted;
  const picture = await getSourcePreviewImage(ref.src, edge).catch(() => null);
  return picture ? thumbDataURLFromElement(picture, edge, 0.9) : '';
}

export function tintedPicture({ src }: ImageRef, entry: MaterialEntry | undefined, edge: number): Promise<string> {
  const adjustments = materialTintAdjustments(entry);
  return tintedMaterialReferenceDataURL(src, entry?.color ?? '', materialTintStrength(entry), edge, adjustments);
}
