/*
 * Reads a project's stored picture, reduces it to WebP and answers with a data URL, or a bare
 * refusal.
 */
import type { Available } from '../../../contract/outcome';
import { imageDataURL, isBareFileName } from '../file-names';
import { smallWebP } from '../images/decoder';
import { contentPath } from '../images/image-store';

const SIDE = 96;

/** A stored picture as small as lists show it. */
export async function readThumbnail(projectPath: string, name: string): Promise<Available<{ dataURL: string }>> {
  if (!isBareFileName(name)) return { ok: false };
  try {
    // The added ending gives the data URL its type: the reduced bytes are WebP, whatever the name
    // says.
    return { ok: true, dataURL: imageDataURL(`${name}.webp`, await smallWebP(contentPath(projectPath, name), SIDE)) };
  } catch {
    return { ok: false };
  }
}
