/*
 * Deals with thumbnails kept as one JSON file that holds the picture as a data URL. Reading checks
 * the picture and its size, and converting builds on the same check before it writes today's files
 * and removes the JSON file.
 */
import { rm } from 'node:fs/promises';
import type { StoredThumb, ThumbTier } from '../../../contract/canvas-state';
import type { Available } from '../../../contract/outcome';
import { readRecordFile, storedSide } from './thumb-meta';
import { thumbnailAddress, thumbsPath } from './thumbnail-files';
import {
  decodeThumbnail,
  fitsTier,
  type ThumbnailPayload,
  type ThumbnailPicture,
  wouldBlur,
} from './thumbnail-picture';
import { storeThumbnail } from './write-thumbnail';

/** A thumbnail in the older form, where one file holds everything. */
export async function readOlderThumbnail(
  path: string,
  tier: number,
): Promise<Available<ThumbnailPayload & { picture: ThumbnailPicture }>> {
  // A missing or malformed file gives null and so `ok: false`; any other trouble with reading is
  // thrown to the caller.
  const older = await readRecordFile(path);
  const picture = typeof older?.dataURL === 'string' ? decodeThumbnail(older.dataURL) : null;
  // The longest side may be up to twice the tier: 512 pixels still pass for 256, 513 do not.
  if (!picture || typeof older?.dataURL !== 'string' || !fitsTier(picture.bytes, tier)) return { ok: false };
  const full = { width: storedSide(older.width), height: storedSide(older.height) };
  // A side of 512 made from 4000 × 3000 is refused, as 512 < 1023.
  if (tier === 1024 && wouldBlur(picture.bytes, full)) return { ok: false };
  return { ok: true, dataURL: older.dataURL, picture, ...full };
}

/** Stores a thumbnail of the older form in today's, and answers its entry for the index. One of no use goes. */
export async function convertOlderThumbnail(
  projectPath: string,
  file: string,
  source: string,
  tier: ThumbTier,
): Promise<StoredThumb | null> {
  try {
    const path = await thumbsPath(projectPath, file);
    const older = await readOlderThumbnail(path, tier);
    const stored =
      older.ok && (await storeThumbnail(path.replace(/\.json$/, ''), tier, older.picture, { source, ...older }));
    // This comes after storing, so a store that throws leaves the older file for another try. A
    // file that was refused above is removed too, and is not examined again with the next index.
    await rm(path);
    if (!stored) return null;
    const { dataURL, width, height } = older;
    return { ok: true, url: thumbnailAddress(projectPath) + stored, ...(tier === 32 && { dataURL }), width, height };
  } catch (failure) {
    console.warn('[thumbnails] not converted', failure);
    return null;
  }
}
