import { mkdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { ThumbTier } from '../../../contract/canvas-state';
import type { Requests } from '../../../contract/requests';
import { turnsByKey } from '../../../contract/turns';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { putInPlace } from '../../../desktop/main/durable-files';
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
    await mkdir(dirname(base), { recursive: true });
    // Both are written before one of them gets its name.
    await put(`${base}.meta.json`, JSON.stringify(meta), () => put(picture, bytes));
    for (const other of [...THUMBNAIL_FORMATS, 'jpeg']) if (other !== format) await remove(`${base}.${other}`);
    return file;
  });
}

function put(path: string, content: string | Buffer, behind?: () => Promise<void>): Promise<void> {
  const write = async (temporary: string) => {
    await writeFile(temporary, content, { flag: 'wx' });
    await behind?.();
  };
  return putInPlace(path, write, { by: `${process.pid}`, isPassing: true });
}

/** What stays because it cannot be removed is only in the way of nobody. */
async function remove(path: string): Promise<void> {
  await rm(path, { force: true }).catch(() => {});
}
