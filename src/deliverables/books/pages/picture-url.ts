import { readShownPicture } from '../../../canvas/stage/media/outputs';
import type { ProjectScope } from '../../../canvas/stage/project-scope';
import { aside } from '../../../providers/aside/aside';
import type { BookPicture } from '../plan/book';

const UPRIGHT = { rotation: 0, flipX: false, flipY: false };

/**
 * A picture of a book as it is seen there, as a JPEG with at most so many pixels on its longer side. Its project may have
 * left the canvas. Empty when it cannot be read.
 */
export async function bookPictureURL(
  { src, turned = UPRIGHT, make }: BookPicture,
  scope: ProjectScope,
  edge: number,
): Promise<string> {
  try {
    const url = make ? await make() : await readShownPicture(scope, { source: src, ...turned }, edge);
    // Drawn anew, it does not tell where a photograph was taken.
    return url && ((await aside('shrunk', { url, maxSide: edge, type: 'image/jpeg', isRedrawn: true })) ?? url);
  } catch (failure) {
    console.warn('[book] a picture cannot be read', failure);
    return '';
  }
}
