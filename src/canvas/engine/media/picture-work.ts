import type { Decoded } from './decoding';
import type { Size } from './pictures';
import type { MediaTransform } from './sources';

/** How a picture is to leave the canvas. */
export interface Baking extends MediaTransform {
  /** The most pixels on the longer side, before it is turned; 0 for no limit. */
  maxEdge: number;
  type: 'image/jpeg' | 'image/png' | 'image/webp';
  quality?: number;
  /** What lies below a picture that does not fill its box. */
  background?: string;
}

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

/** Whether a picture would only be encoded anew. */
export function staysAsItIs(full: Size, { rotation, flipX, flipY, maxEdge }: Baking): boolean {
  return rotation < 0.0001 && !flipX && !flipY && scaleFor(full, maxEdge) >= 0.999999;
}

/** The size of a picture that leaves the canvas turned. */
export function bakedSize({ width, height }: Size, { rotation, maxEdge }: Pick<Baking, 'rotation' | 'maxEdge'>): Size {
  const scale = scaleFor({ width, height }, maxEdge);
  const [drawnWidth, drawnHeight] = [Math.max(1, width * scale), Math.max(1, height * scale)];
  const angle = radians(rotation);
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  return {
    width: Math.max(1, Math.round(drawnWidth * cos + drawnHeight * sin)),
    height: Math.max(1, Math.round(drawnWidth * sin + drawnHeight * cos)),
  };
}

/** The picture turned and mirrored, as a data URL. The mirror acts first, along the picture's own sides. */
export async function bake(drawable: CanvasImageSource, full: Size, baking: Baking): Promise<string> {
  const { rotation, flipX, flipY, maxEdge, background, type, quality } = baking;
  const { canvas, context } = emptyCanvas(bakedSize(full, baking));
  if (background) {
    context.fillStyle = background;
    context.fillRect(0, 0, canvas.width, canvas.height);
  }
  context.translate(canvas.width / 2, canvas.height / 2);
  context.rotate(radians(rotation));
  context.scale(flipX ? -1 : 1, flipY ? -1 : 1);
  const scale = scaleFor(full, maxEdge);
  const [width, height] = [Math.max(1, full.width * scale), Math.max(1, full.height * scale)];
  context.drawImage(drawable, -width / 2, -height / 2, width, height);
  return asDataURL(await canvas.convertToBlob({ type, quality }));
}

export function asDataURL(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

function scaleFor({ width, height }: Size, maxEdge: number): number {
  return maxEdge > 0 ? Math.min(1, maxEdge / Math.max(width, height)) : 1;
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

function drawn(source: CanvasImageSource, size: Size): OffscreenCanvas {
  const { canvas, context } = emptyCanvas(size);
  context.drawImage(source, 0, 0, size.width, size.height);
  return canvas;
}

function emptyCanvas({ width, height }: Size): { canvas: OffscreenCanvas; context: OffscreenCanvasRenderingContext2D } {
  const canvas = new OffscreenCanvas(width, height);
  // Read back at once: in the memory of the graphics card, thousands of small pictures would be slow to get at.
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('图片解码失败');
  context.imageSmoothingQuality = 'high';
  return { canvas, context };
}
