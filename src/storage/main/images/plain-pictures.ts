import { open } from 'node:fs/promises';
import { type ImageFormat, type ImageSize, imageSizeFromHeader } from '../../../contract/image-header';
import { detectImagePayload } from './image-payload';

/** Within so many bytes, nearly every photograph says how large it is. */
const HEAD = 2 ** 18;
/** So near to its end, the end mark of a picture stands. */
const TAIL = 2 ** 16;
/** So near to the end of the file it must stand when nothing follows the picture. */
const END = 32;

export interface PlainPicture extends ImageSize {
  format: ImageFormat;
}

/** What a file holds that is a whole picture and nothing else, as its two ends tell; null when all of it must be looked at. */
export async function plainPicture(path: string): Promise<PlainPicture | null> {
  const file = await open(path, 'r');
  try {
    const { size } = await file.stat();
    if (size < HEAD + TAIL) return null;
    const ends = Buffer.alloc(HEAD + TAIL);
    await file.read(ends, 0, HEAD, 0);
    await file.read(ends, HEAD, TAIL, size - TAIL);
    const detected = detectImagePayload(ends);
    if (detected?.start !== 0) return null;
    const { format } = detected;
    const measured = imageSizeFromHeader(Buffer.concat([ends.subarray(0, HEAD), ends.subarray(-END)]), format);
    return measured && { ...measured, format };
  } finally {
    await file.close();
  }
}
