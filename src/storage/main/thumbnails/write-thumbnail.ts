import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { ThumbTier } from '../../../contract/canvas-state';
import type { Requests } from '../../../contract/requests';
import { turnsByKey } from '../../../contract/turns';
import { fileFailureText, patiently } from '../../../desktop/main/disk-troubles';
import { WRITE } from '../../../desktop/main/links';
import { storedSide, type ThumbMeta } from './thumb-meta';
import { thumbCacheInfo, thumbnailAddress } from './thumbnail-files';
import {
  decodeThumbnail,
  THUMBNAIL_FORMATS,
  type ThumbnailPayload,
  type ThumbnailPicture,
  wouldBlur,
} from './thumbnail-picture';

const { inTurn } = turnsByKey();

/** Stores a thumbnail that the window has made, unless it would spoil its tier. */
export async function writeThumbnail(
  projectPath: string,
  name: string,
  edge: number | undefined,
  { dataURL, ...full }: ThumbnailPayload,
): Promise<Requests['thumb:write']['answer']> {
  const picture = decodeThumbnail(dataURL);
  if (!picture) return { ok: false };
  try {
    const place = await thumbCacheInfo(projectPath, name, edge);
    if (!place || (place.size === 1024 && wouldBlur(picture.bytes, full))) return { ok: false };
    const file = await storeThumbnail(place.base, place.size, picture, { source: name, ...full });
    return { ok: true, url: thumbnailAddress(projectPath, file) };
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
}

/**
 * Puts a thumbnail and its metadata in the place of those that are there. A reader finds the old ones or the new
 * ones. Nothing is flushed: what a power cut takes is made again. `base` is the path without an extension. Answers
 * the name of the picture's file.
 */
export function storeThumbnail(
  base: string,
  edge: ThumbTier,
  { bytes, format }: ThumbnailPicture,
  { source, width, height }: Pick<ThumbMeta, 'source' | 'width' | 'height'>,
): Promise<string> {
  return inTurn(base, async () => {
    const picture = `${base}.${format}`;
    const file = basename(picture);
    const meta: ThumbMeta = {
      source,
      file,
      width: storedSide(width),
      height: storedSide(height),
      edge,
      updatedAt: Date.now(),
    };
    const temporary = (path: string) => `${path}.${process.pid}.tmp`;
    const files = new Map<string, string | Buffer>([
      [picture, bytes],
      [`${base}.meta.json`, JSON.stringify(meta)],
    ]);
    try {
      await mkdir(dirname(base), { recursive: true });
      for (const [path, content] of files) await writeFile(temporary(path), content, { flag: WRITE });
      for (const path of files.keys()) await patiently(() => rename(temporary(path), path));
    } catch (failure) {
      for (const path of files.keys()) await remove(temporary(path));
      throw failure;
    }
    for (const other of [...THUMBNAIL_FORMATS, 'jpeg']) if (other !== format) await remove(`${base}.${other}`);
    return file;
  });
}

/** What stays because it cannot be removed is only in the way of nobody. */
async function remove(path: string): Promise<void> {
  await rm(path, { force: true }).catch(() => {});
}
