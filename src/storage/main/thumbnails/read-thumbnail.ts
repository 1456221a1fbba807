/*
 * Finds the thumbnail for one edge, in today's form first and in the older one after that. It only
 * reads: an older file is answered as it is and not converted here.
 */
import type { Requests } from '../../../contract/requests';
import { fileSize } from '../../../desktop/main/durable-files';
import { imageType } from '../file-names';
import { readOlderThumbnail } from './older-thumbnails';
import { readThumbMeta } from './thumb-meta';
import { thumbCacheInfo, thumbnailAddress, thumbsPath } from './thumbnail-files';

/** The stored thumbnail that serves an edge. */
export async function readThumbnail(
  projectPath: string,
  name: string,
  edge?: number,
): Promise<Requests['thumb:read']['answer']> {
  try {
    const place = await thumbCacheInfo(projectPath, name, edge);
    if (!place) return { ok: false };
    const meta = await readThumbMeta(`${place.base}.meta.json`);
    // Metadata alone is not enough. When the picture that it names is empty, the search goes on
    // with the older form.
    if (meta && (await fileSize(await thumbsPath(projectPath, meta.file)))) {
      const { file, width, height } = meta;
      return { ok: true, url: thumbnailAddress(projectPath, file), mime: imageType(file), width, height };
    }
    const older = await readOlderThumbnail(`${place.base}.json`, place.size);
    // The fields are picked singly to keep the decoded `picture` out of the answer.
    return older.ok ? { ok: true, dataURL: older.dataURL, width: older.width, height: older.height } : older;
  } catch {
    return { ok: false };
  }
}
