import { chmod, constants, copyFile, open, rm, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { type ImageFormat, type ImageSize, imageSizeFromHeader } from '../../../contract/image-header';
import { patiently } from '../../../desktop/main/disk-troubles';
import { flush } from '../durable-files';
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

/** Copies a file without holding it in memory, and makes the copy last. It is as open to others as its folder, and not as the first. */
export async function copyFlushed(from: string, to: string): Promise<void> {
  await copyFile(from, to, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
  try {
    // Some network folders know no permissions.
    const { mode } = await stat(dirname(to));
    await chmod(to, (mode & 0o666) | 0o600).catch(() => {});
    const copy = await patiently(() => open(to, 'r+'));
    await flush(copy).finally(() => copy.close());
  } catch (failure) {
    await rm(to, { force: true }).catch(() => {});
    throw failure;
  }
}
