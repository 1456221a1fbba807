import { open } from 'node:fs/promises';
import { imageTypeOf } from '../../../contract/image-type';
import { lookAt, READ } from '../../../desktop/main/links';

const LONGEST_BEGINNING = 12;

/**
 * What a stored picture's name has to end with, such as `.jpg`; empty for what is no picture. Its own name may say that it
 * is a program, and be right: behind a picture, there can be anything.
 */
export async function pictureEnding(path: string): Promise<string> {
  await lookAt(path);
  const file = await open(path, READ);
  try {
    const { buffer } = await file.read(Buffer.alloc(LONGEST_BEGINNING), 0, LONGEST_BEGINNING, 0);
    return endingOf(buffer);
  } finally {
    await file.close();
  }
}

/** What a picture's name has to end with, by its first bytes, such as `.jpg`; empty for what is no picture. */
export function endingOf(bytes: Uint8Array): string {
  return imageTypeOf(bytes).replace('image/', '.').replace('jpeg', 'jpg');
}
