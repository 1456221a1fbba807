import { turnedSize } from '../../../canvas/stage/media/decoding/baking';
import { loadReduced } from '../../../canvas/stage/media/decoding/decode-aside';
import { isStoredPicture, naturalSize, type Picture, pictureAddress } from '../../../canvas/stage/media/pictures';
import { imageRuntimeForProject } from '../../../canvas/stage/media/runtimes';
import type { BookPicture } from '../plan/book-picture';

/** The largest thumbnails have so many pixels on their longer side. */
export const THUMB_EDGE = 1024;
/** Enough to see how wide a picture is for its height. */
const SMALL = 256;

/** How wide a picture is for its height, as it is seen; undefined where it cannot be read. */
export async function shapeOf(picture: BookPicture, projectPath: string): Promise<number | undefined> {
  try {
    const { picture: read, letGo } = await loadPagePicture(picture, projectPath, SMALL);
    const { width, height } = turnedSize(naturalSize(read), picture.turned?.rotation ?? 0);
    letGo();
    return width / height || undefined;
  } catch {
    return undefined;
  }
}

/** Where a picture can be had from anywhere in the application. */
export async function addressOf({ src, make }: BookPicture, projectPath: string): Promise<string> {
  const address = make ? await make() : src && pictureAddress(projectPath, src);
  if (!address) throw new Error('图片无法读取');
  return address;
}

/**
 * A picture with at least so many pixels on its longer side, as far as it has them. Only small ones are kept for the next
 * time; `letGo` frees the memory of any other as soon as it is drawn.
 */
export async function loadPagePicture(
  picture: BookPicture,
  projectPath: string,
  pixels: number,
): Promise<{ picture: Picture; letGo(): void }> {
  const { src, make } = picture;
  const isKept = !make && src && isStoredPicture(src) && pixels <= THUMB_EDGE;
  const kept = isKept && (await imageRuntimeForProject(projectPath)?.getThumb(src, pixels));
  if (kept) return { picture: kept, letGo: () => {} };
  const { picture: read } = await loadReduced(await addressOf(picture, projectPath), pixels);
  return { picture: read, letGo: () => read instanceof ImageBitmap && read.close() };
}
