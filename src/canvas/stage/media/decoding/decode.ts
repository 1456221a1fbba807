import { imageSizeFromHeader } from '../../../../contract/image-header';
import { fileAt } from '../../../../shell/workers/off-screen';
import type { Size } from '../pictures';

/** A picture as it can be drawn: upright, with the colours that the page shows. */
export interface Decoded {
  drawable: ImageBitmap | HTMLImageElement | HTMLCanvasElement;
  /** The size of the original; the drawable can have fewer pixels. */
  full: Size;
}

export interface DecodedFile extends Decoded {
  drawable: ImageBitmap;
  /** It is known to have no transparency. */
  isOpaque: boolean;
}

/** What tells that there is nothing at the address. */
export const MISSING = 'NotFoundError';
/** What tells of a picture that is whole and cannot be held. */
export const TOO_LARGE = 'QuotaExceededError';

/** No canvas can be larger. At four bytes each, so many pixels take a gigabyte. */
const MOST_PIXELS = 2 ** 28;

/**
 * Decodes the picture at an address with at least `edge` pixels on its longer side, or all that it has. Runs in a
 * worker: no step of it may hold up the page.
 */
export async function decodeAtLeast(address: string, edge: number): Promise<DecodedFile> {
  const file = await fileAt(address).catch(() => {
    throw new DOMException('There is no picture', MISSING);
  });
  const smaller = file.type === 'image/jpeg' && (await decodeSmaller(file, edge));
  if (smaller) return smaller;
  await refuseTooLarge(file);
  const drawable = await createImageBitmap(file);
  return { drawable, full: { width: drawable.width, height: drawable.height }, isOpaque: await isOpaque(file) };
}

async function isOpaque(file: Blob): Promise<boolean> {
  const head = new Uint8Array(await file.slice(0, 21).arrayBuffer());
  const format = String.fromCharCode(...head.subarray(8, 16));
  const hasAlpha = !!((head[20] ?? 0) & 0x10);
  return file.type === 'image/jpeg' || format === 'WEBPVP8 ' || (format === 'WEBPVP8X' && !hasAlpha);
}

/** Some formats need few bytes for half a billion pixels. */
async function refuseTooLarge(file: Blob): Promise<void> {
  const format = (['png', 'gif', 'jpg'] as const).find(
    (known) => file.type === `image/${known === 'jpg' ? 'jpeg' : known}`,
  );
  const size = format && imageSizeFromHeader(new Uint8Array(await file.arrayBuffer()), format);
  if (size && size.w * size.h > MOST_PIXELS)
    throw new DOMException(`图片过大（${size.w}×${size.h}），无法显示`, TOO_LARGE);
}

/**
 * A JPEG can be decoded in eighths of its size, in half the time and with a sixteenth of the memory for a photograph of
 * 24 megapixels. Null where that is no gain, and for a damaged one.
 */
async function decodeSmaller(file: Blob, edge: number): Promise<DecodedFile | null> {
  const data = await file.arrayBuffer();
  const coded = imageSizeFromHeader(new Uint8Array(data), 'jpg');
  if (!coded || !('ImageDecoder' in self)) return null;
  const eighths = Math.ceil((8 * edge) / Math.max(coded.w, coded.h));
  if (eighths > 4) return null;
  const decoder = new ImageDecoder({
    type: file.type,
    data,
    desiredWidth: Math.ceil((coded.w * eighths) / 8),
    desiredHeight: Math.ceil((coded.h * eighths) / 8),
  });
  try {
    const { image } = await decoder.decode();
    // The header knows nothing of how the camera was held.
    const isTurned = image.displayWidth === image.codedHeight && image.codedWidth !== image.codedHeight;
    const full = isTurned ? { width: coded.h, height: coded.w } : { width: coded.w, height: coded.h };
    // Drawn as it is, the frame would stay in the browser's memory for minutes: 500 MB after a hundred photographs.
    const drawable = await createImageBitmap(image).finally(() => image.close());
    return { drawable, full, isOpaque: true };
  } catch {
    return null;
  } finally {
    decoder.close();
  }
}
