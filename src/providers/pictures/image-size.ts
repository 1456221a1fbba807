import { type ImageSize, imageSizeFromStart } from '../../contract/image-header';
import { decodeBase64, normalizeImageDataURL, payloadOf } from './image-text';

/** So many characters hold the size of nearly every picture. */
const HEADER = 350_000;
/** What may stand before a picture, as `data:image/jpeg;base64,`. */
const PREFIX = 200;
/** After so many milliseconds, a picture that is still being decoded has no known size. */
const PATIENCE = 8000;

/** The size that the beginning of a picture gives, without decoding it. The rest is not looked at. */
export function imageSizeFromDataURLHeader(text: string): ImageSize | null {
  const url = normalizeImageDataURL(text.slice(0, PREFIX + HEADER));
  const size = /^data:image\//i.test(url) && imageSizeFromStart(decodeBase64(payloadOf(url).slice(0, HEADER)));
  return size && size.w > 0 && size.h > 0 ? size : null;
}

/** The size of a picture that has to be decoded for it; null when that is not possible. For a worker. */
export async function decodedSize(text: string): Promise<ImageSize | null> {
  const late = new Promise<null>((resolve) => setTimeout(resolve, PATIENCE, null));
  const picture = await Promise.race([decode(normalizeImageDataURL(text)), late]);
  picture?.close();
  return picture && { w: picture.width, h: picture.height };
}

/** Null for what is no picture, and for one that cannot be decoded, or not whole. */
export async function decode(url: string): Promise<ImageBitmap | null> {
  if (!url.startsWith('data:image/')) return null;
  try {
    return await createImageBitmap(await (await fetch(url)).blob());
  } catch {
    return null;
  }
}
