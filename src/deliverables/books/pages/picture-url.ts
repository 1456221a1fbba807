import { oneOriginalAtATime } from '../../../canvas/stage/media/decoding/original-turns';
import { bakeAside } from '../../../canvas/stage/media/outputs';
import { UPRIGHT } from '../../../canvas/stage/media/pictures';
import type { BookPicture } from '../plan/book-picture';
import { addressOf } from './loading';

/**
 * A picture of a book as it is seen there, as a JPEG with at most so many pixels on its longer side, and without what a
 * camera has noted. Its project may have left the canvas. Empty when it cannot be read.
 */
export async function bookPictureURL(picture: BookPicture, projectPath: string, edge: number): Promise<string> {
  try {
    const address = await addressOf(picture, projectPath);
    const look = { ...UPRIGHT, ...picture.turned, maxEdge: edge };
    const wanted = { ...look, type: 'image/jpeg', quality: 0.92, background: '#ffffff' } as const;
    return await oneOriginalAtATime(() => bakeAside(address, wanted, false));
  } catch (failure) {
    console.warn('[book] a picture cannot be read', failure);
    return '';
  }
}
