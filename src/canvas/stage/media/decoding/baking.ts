import { asDataURL, emptyCanvas } from '../../../../shell/workers/off-screen';
import type { Box } from '../../view/box';
import type { MediaTransform, Size } from '../pictures';

/** How a picture is to leave the canvas. */
export interface Baking extends MediaTransform {
  /** The most pixels on the longer side, before it is turned; 0 for no limit. */
  maxEdge: number;
  type: 'image/jpeg' | 'image/png' | 'image/webp';
  quality?: number;
  /** What lies below a picture that does not fill its box. */
  background?: string;
}

/** Whether a picture would only be encoded anew. */
export function staysAsItIs(full: Size, { rotation, flipX, flipY, maxEdge }: Baking): boolean {
  return rotation < 0.0001 && !flipX && !flipY && scaleFor(full, maxEdge) >= 0.999999;
}

/** The size of a picture that leaves the canvas turned. */
export function bakedSize({ width, height }: Size, { rotation, maxEdge }: Pick<Baking, 'rotation' | 'maxEdge'>): Size {
  const scale = scaleFor({ width, height }, maxEdge);
  const drawn = { width: Math.max(1, width * scale), height: Math.max(1, height * scale) };
  const seen = turnedSize(drawn, rotation);
  return { width: Math.max(1, Math.round(seen.width)), height: Math.max(1, Math.round(seen.height)) };
}

/** The size of the box around a picture that is turned by so many degrees. */
export function turnedSize({ width, height }: Size, rotation: number): Size {
  const angle = radians(rotation);
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  return { width: width * cos + height * sin, height: width * sin + height * cos };
}

/** The size of what is left of a picture when it is cut to a shape, its width for its height. */
export function cutToShape({ width, height }: Size, shape = width / height): Size {
  return { width: Math.min(width, height * shape), height: Math.min(height, width / shape) };
}

/** The picture turned and mirrored, as a data URL. */
export async function bake(drawable: CanvasImageSource, full: Size, baking: Baking): Promise<string> {
  const { background, type, quality } = baking;
  const { canvas, context } = emptyCanvas(bakedSize(full, baking));
  if (background) {
    context.fillStyle = background;
    context.fillRect(0, 0, canvas.width, canvas.height);
  }
  drawTurned(context, drawable, full, baking, { x: 0, y: 0, width: canvas.width, height: canvas.height });
  return asDataURL(await canvas.convertToBlob({ type, quality }));
}

/** Draws a picture turned and mirrored, so that it just fills a box. The mirror acts first, along the picture's own sides. */
export function drawTurned(
  context: OffscreenCanvasRenderingContext2D,
  drawable: CanvasImageSource,
  { width, height }: Size,
  { rotation, flipX, flipY }: MediaTransform,
  box: Box,
): void {
  const seen = turnedSize({ width, height }, rotation);
  context.save();
  context.translate(box.x + box.width / 2, box.y + box.height / 2);
  context.scale(box.width / seen.width, box.height / seen.height);
  context.rotate(radians(rotation));
  context.scale(flipX ? -1 : 1, flipY ? -1 : 1);
  context.drawImage(drawable, -width / 2, -height / 2, width, height);
  context.restore();
}

function scaleFor({ width, height }: Size, maxEdge: number): number {
  return maxEdge > 0 ? Math.min(1, maxEdge / Math.max(width, height)) : 1;
}

function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}
