import { asDataURL, drawn, fitted } from '../../../../shell/workers/off-screen';
import type { Decoded } from './decode';

/** The picture in each of these sizes, in their order. Each is made from the next larger one. */
export function inSizes({ drawable, full }: Decoded, edges: readonly number[]): ImageBitmap[] {
  const made: OffscreenCanvas[] = [];
  let source: CanvasImageSource = drawable;
  for (const [place, edge] of [...edges.entries()].sort(([, one], [, other]) => other - one)) {
    made[place] = drawn(source, fitted(full, edge));
    source = made[place];
  }
  return made.map((canvas) => canvas.transferToImageBitmap());
}

/** A thumbnail as it is stored, in each of these sizes, as data URLs. */
export async function encodeThumbs(picture: ImageBitmap, edges: readonly number[]): Promise<string[]> {
  return Promise.all(edges.map((edge) => encodeThumb(drawn(picture, fitted(picture, edge)))));
}

async function encodeThumb(thumb: OffscreenCanvas): Promise<string> {
  const file = await thumb.convertToBlob({ type: 'image/webp', quality: 0.82 });
  // An encoder that is missing answers another format.
  const isWebP = file.type === 'image/webp';
  return asDataURL(isWebP ? file : await thumb.convertToBlob({ type: 'image/jpeg', quality: 0.84 }));
}
