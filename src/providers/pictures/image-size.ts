import { type ImageSize, imageSizeFromStart, orientationOf } from '../../contract/image-header';
import { decodeBase64, normalizeImageDataURL, payloadOf } from './image-text';

/** So many characters hold the size of nearly every picture. */
const HEADER = 350_000;
/** What may stand before a picture, as `data:image/jpeg;base64,`. */
const PREFIX = 200;
/** After so many milliseconds, a picture that is still being decoded has no known size. */
const PATIENCE = 8000;

/** The size that the beginning of a picture gives, without decoding it. The rest is not looked at. */
export function imageSizeFromDataURLHeader(text: string): ImageSize | null {
  const size = imageSizeFromStart(startOf(text));
  return size && size.w > 0 && size.h > 0 ? size : null;
}

/** Whether a picture is shown as its pixels lie. Not everybody reads what a camera has noted of how it was held. */
export function liesUpright(text: string): boolean {
  return orientationOf(startOf(text)) === 1;
}

/** Nothing for a text that is no picture. */
function startOf(text: string): Uint8Array {
  const url = normalizeImageDataURL(text.slice(0, PREFIX + HEADER));
  return decodeBase64(/^data:image\//i.test(url) ? payloadOf(url).slice(0, HEADER) : '');
}

/** The size of a picture that has to be decoded for it; null when that is not possible. For a worker. */
export async function decodedSize(source: string): Promise<ImageSize | null> {
  const late = new Promise<null>((resolve) => setTimeout(resolve, PATIENCE, null));
  const picture = await Promise.race([decodePicture(source), late]);
  // A closed one has none.
  const size = picture && { w: picture.width, h: picture.height };
  picture?.close();
  return size;
}

/** The picture that is a text, or lies at an absolute address. Null for one that cannot be decoded, or not whole. */
export async function decodePicture(source: string): Promise<ImageBitmap | null> {
  const file = await fileOf(source);
  return file && createImageBitmap(file).catch(() => null);
}

/** Null when there is no picture. */
async function fileOf(source: string): Promise<Blob | null> {
  const text = normalizeImageDataURL(source);
  const [, type] = /^data:(image\/[^;]+);/.exec(text) ?? [];
  // To fetch a data URL takes ten times as long.
  if (type) return new Blob([decodeBase64(payloadOf(text))], { type });
  const answer = await fetch(text).catch(() => null);
  return answer?.ok ? answer.blob() : null;
}
