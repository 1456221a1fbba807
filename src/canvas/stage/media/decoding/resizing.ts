import { asDataURL, drawn, fittedSize } from '../../../../shell/workers/off-screen';
import type { Decoded, DecodedFile } from './decode';

/** The picture in each of these sizes, in their order. Each is made from the next larger one. */
export function inSizes({ drawable, full }: Decoded, edges: readonly number[]): ImageBitmap[] {
  const made: OffscreenCanvas[] = [];
  let source: CanvasImageSource = drawable;
  for (const [place, edge] of fromLargest(edges)) {
    made[place] = drawn(source, fittedSize(full, edge));
    source = made[place];
  }
  return made.map((canvas) => canvas.transferToImageBitmap());
}

/**
 * A picture without transparency in each of these sizes, in their order. It is drawn a fifth faster so: what a canvas has
 * made always counts as transparent.
 */
export async function opaqueInSizes({ drawable, full }: DecodedFile, edges: readonly number[]): Promise<ImageBitmap[]> {
  const made: ImageBitmap[] = [];
  let source = drawable;
  for (const [place, edge] of fromLargest(edges)) {
    const { width, height } = fittedSize(full, edge);
    const size = { resizeWidth: width, resizeHeight: height, resizeQuality: 'medium' } as const;
    made[place] = await createImageBitmap(source, { ...size, premultiplyAlpha: 'none' });
    source = made[place];
  }
  return made;
}

function fromLargest(edges: readonly number[]): [place: number, edge: number][] {
  return [...edges.entries()].sort(([, one], [, other]) => other - one);
}

/** A thumbnail as it is stored, in each of these sizes, as data URLs. */
export async function encodeThumbs(picture: ImageBitmap, edges: readonly number[]): Promise<string[]> {
  return Promise.all(edges.map((edge) => encodeThumb(drawn(picture, fittedSize(picture, edge)))));
}

async function encodeThumb(thumb: OffscreenCanvas): Promise<string> {
  const file = await thumb.convertToBlob({ type: 'image/webp', quality: 0.82 });
  // An encoder that is missing answers another format.
  const isWebP = file.type === 'image/webp';
  return asDataURL(isWebP ? file : await thumb.convertToBlob({ type: 'image/jpeg', quality: 0.84 }));
}
