import { clamp } from '../../contract/numbers';
import { asDataURL, drawn, emptyCanvas, fittedSize } from '../../shell/workers/off-screen';
import { decodePicture } from '../pictures/image-size';
import { normalizeImageDataURL } from '../pictures/image-text';
import { type ReferenceAppearance, withPrompts } from './appearance';
import { labStats } from './lab';
import { matchPalettePixels, type Tinting, tintPixels } from './palette';
import { summarizePixels } from './summary';

/** So few pixels on the longer side tell what a picture looks like. */
const LOOK = 64;
const PALETTE = 96;

export interface Conditioning {
  /** The most pixels on the longer side, from 512 to 3072. */
  maxEdge?: number;
  /** How far the colours move towards the reference's, from 0 to 1. */
  strength?: number;
}

/** What a picture looks like. For a worker, as the next one. */
export async function analyzed(reference: string): Promise<ReferenceAppearance> {
  const { data, width, height } = await pixelsOf(reference, LOOK, '参考图加载失败');
  return withPrompts(summarizePixels(data, width, height));
}

/** The source in the colours of the reference, as PNG. */
export async function conditioned(job: Conditioning & { source: string; reference: string }): Promise<string> {
  const edge = clamp(Math.round(job.maxEdge || 2048), 512, 3072);
  const source = await pixelsOf(job.source, edge, '原图加载失败');
  const reference = await pixelsOf(job.reference, PALETTE, '参考图加载失败');
  const matched = matchPalettePixels(source.data, labStats(source.data), labStats(reference.data), job.strength);
  const { canvas, context } = emptyCanvas(source);
  context.putImageData(new ImageData(matched, source.width), 0, 0);
  return asDataURL(await canvas.convertToBlob({ type: 'image/png' }));
}

/** With less alpha, a pixel is seen through. */
const OPAQUE = 250;

export interface Tint extends Tinting {
  color: string;
  /** From 0.05 to 1. */
  strength: number;
}

/** A picture whose mean colour has moved towards another: as PNG where it is seen through, else as JPEG. */
export async function tinted({
  pixels,
  color,
  strength,
  ...adjustments
}: Tint & { pixels: ImageData }): Promise<string> {
  const { canvas, context } = emptyCanvas(pixels);
  const changed = tintPixels(pixels.data, color, strength, adjustments);
  context.putImageData(new ImageData(changed, pixels.width), 0, 0);
  const isOpaque = changed.every((value, at) => at % 4 !== 3 || value >= OPAQUE);
  return asDataURL(
    await canvas.convertToBlob(isOpaque ? { type: 'image/jpeg', quality: 0.92 } : { type: 'image/png' }),
  );
}

async function pixelsOf(url: string, edge: number, problem: string): Promise<ImageData> {
  const picture = await decodePicture(normalizeImageDataURL(url));
  if (!picture) throw new Error(problem);
  const canvas = drawn(picture, fittedSize(picture, edge));
  picture.close();
  const pixels = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height);
  if (!pixels) throw new Error(problem);
  return pixels;
}
