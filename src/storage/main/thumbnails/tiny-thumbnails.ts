import { join } from 'node:path';
import { inBackground } from '../../../desktop/main/background';
import { isMissing } from '../../../desktop/main/disk-troubles';
import { replaceFile } from '../../../desktop/main/durable-files';
import { placeIn, readUnlinked } from '../../../desktop/main/links';
import { imageDataURL } from '../file-names';
import { forEach } from './for-each';
import { readRecordFile } from './thumb-meta';
import { thumbsPath } from './thumbnail-files';
import { decodeThumbnail, fitsTier } from './thumbnail-picture';

/**
 * These thumbnails as data URLs, by the names of their files. They are kept together in one file beside the others:
 * a slow disk takes seconds to find thousands of small ones, and the canvas is grey meanwhile.
 */
export async function readTinyThumbnails(projectPath: string, files: string[]): Promise<Map<string, string>> {
  const { folder, together } = await inBackground(projectPath, async () => ({
    folder: await thumbsPath(projectPath),
    together: await placeIn(projectPath, 'cache', 'thumbs-32.json'),
  }));
  // Undefined when there are some that cannot be read now, and must not be written over.
  const known = await inBackground(projectPath, () => readRecordFile(together)).catch(() => undefined);
  const found = new Map<string, string>();
  await forEach(projectPath, files, async (file) => {
    const dataURL = known?.[file];
    // A project can bring anything along in its place, and the page would ask for it.
    if (typeof dataURL === 'string' && fitsTier(decodeThumbnail(dataURL)?.bytes ?? Buffer.alloc(0), 32)) {
      found.set(file, dataURL);
      return;
    }
    const bytes = await readUnlinked(join(folder, file)).catch(() => null);
    if (bytes && fitsTier(bytes, 32)) found.set(file, imageDataURL(file, bytes));
  });
  if (known !== undefined && [...found.keys()].some((file) => !Object.hasOwn(known ?? {}, file))) {
    const text = JSON.stringify(Object.fromEntries(found));
    inBackground(projectPath, () => replaceFile(together, text)).catch((failure) => {
      if (!isMissing(failure)) console.warn('[thumbnails] the smallest are not kept together', failure);
    });
  }
  return found;
}
