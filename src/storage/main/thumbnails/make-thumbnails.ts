/*
 * Makes the thumbnails of one stored picture in the main process. The source is decoded once for
 * all tiers, then each reduced picture is stored in a background turn of its own. The answer is
 * whole or not there: when one tier cannot be stored, the page gets none, though files of the
 * others may already lie in the folder.
 */
import type { PictureThumbs, StoredThumb } from '../../../contract/canvas-state';
import { inBackground } from '../../../desktop/main/background';
import { reducedPictures } from '../decoding/decoder';
import { contentPath, imageDataURL, isBareFileName } from '../file-names';
import { type StoredTier, thumbCacheInfo, thumbnailAddress } from './thumbnail-files';
import { storeThumbnail } from './write-thumbnail';

/**
 * The order counts: `made.pictures` is read by the same places, and the stored results are taken
 * apart as large, medium, small.
 */
const TIERS: readonly StoredTier[] = [1024, 256, 32];

/** Makes and stores the thumbnails of a stored picture. Undefined where that cannot be done here: the page tries itself. */
export async function makeThumbnails(projectPath: string, source: string): Promise<PictureThumbs | undefined> {
  if (!isBareFileName(source)) return undefined;
  // A path that cannot be found becomes null, which skips the decoder and ends in undefined below.
  const path = await inBackground(projectPath, () => contentPath(projectPath, source)).catch(() => null);
  const made = path && (await reducedPictures(path, TIERS));
  if (!made) return undefined;
  const store = async (tier: StoredTier, picture: Uint8Array): Promise<StoredThumb> => {
    const place = await thumbCacheInfo(projectPath, source, tier);
    if (!place) throw new Error(`${source} is no picture of the project`);
    const bytes = Buffer.from(picture);
    const file = await storeThumbnail(place.base, tier, { bytes, format: 'webp' }, { source, ...made.full });
    const url = thumbnailAddress(projectPath, file);
    // Only the smallest tier carries its picture in the entry itself; the others are fetched by
    // their address.
    return { ok: true, url, ...(tier === 32 && { dataURL: imageDataURL(file, bytes) }), ...made.full };
  };
  try {
    const [large, medium, small] = await Promise.all(
      TIERS.map((tier, place) =>
        inBackground(projectPath, () => store(tier, made.pictures[place] ?? new Uint8Array())),
      ),
    );
    return { 32: small, 256: medium, 1024: large };
  } catch (failure) {
    console.warn('[thumbnails] not stored', failure);
    return undefined;
  }
}
