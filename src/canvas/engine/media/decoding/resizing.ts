import type { Size } from '../pictures';
import type { Decoded } from './decode';

/** The size that a picture has with at most `edge` pixels on its longer side; it is never enlarged. */
export function fitted({ width, height }: Size, edge: number): Size {
  const ratio = Math.min(1, edge / Math.max(width, height));
  return { width: Math.max(1, Math.round(width * ratio)), height: Math.max(1, Math.round(height * ratio)) };
}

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

export function asDataURL(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

export function emptyCanvas({ width, height }: Size): {
  canvas: OffscreenCanvas;
  context: OffscreenCanvasRenderingContext2D;
} {
  const canvas = new OffscreenCanvas(width, height);
  // Read back at once: in the memory of the graphics card, thousands of small pictures would be slow to get at.
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('图片解码失败');
  context.imageSmoothingQuality = 'high';
  return { canvas, context };
}

function drawn(source: CanvasImageSource, size: Size): OffscreenCanvas {
  const { canvas, context } = emptyCanvas(size);
  context.drawImage(source, 0, 0, size.width, size.height);
  return canvas;
}
