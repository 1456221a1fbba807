import { loadReduced } from '../../../canvas/stage/media/decoding/aside';
import { turnedSize } from '../../../canvas/stage/media/decoding/baking';
import { isStoredPicture, naturalSize, type Picture, pictureAddress } from '../../../canvas/stage/media/pictures';
import { imageRuntimeForProject } from '../../../canvas/stage/media/runtimes';
import type { BookPicture } from '../plan/book';

/** The largest thumbnails have so many pixels on their longer side. */
const THUMB_EDGE = 1024;

/** How wide a picture, or its part, is for its height, as it is seen; undefined where it cannot be read. */
export async function shapeOf(picture: BookPicture, projectPath: string): Promise<number | undefined> {
  try {
    const size = naturalSize((await loadPagePicture(picture, projectPath, 256)).picture);
    const seen = turnedSize(size, picture.turned?.rotation ?? 0);
    const { width = 1, height = 1 } = picture.part ?? {};
    return (seen.width * width) / (seen.height * height) || undefined;
  } catch {
    return undefined;
  }
}

/**
 * A picture with at least so many pixels on its longer side, as far as it has them. Only small ones are kept for the next
 * time; `letGo` frees the memory of any other as soon as it is drawn.
 */
export async function loadPagePicture(
  { src, make }: BookPicture,
  projectPath: string,
  pixels: number,
): Promise<{ picture: Picture; letGo(): void }> {
  const isStored = !make && isStoredPicture(src);
  if (isStored && pixels <= THUMB_EDGE) {
    const kept = await imageRuntimeForProject(projectPath)?.getThumb(src, pixels);
    if (kept) return { picture: kept, letGo: () => {} };
  }
  const address = make ? await make() : isStored ? pictureAddress(projectPath, src) : src;
  if (!address) throw new Error('图片无法读取');
  const { picture } = await loadReduced(address, Math.ceil(pixels));
  return { picture, letGo: () => picture instanceof ImageBitmap && picture.close() };
}
