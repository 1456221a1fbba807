import { asDataURL, emptyCanvas } from '../../../shell/workers/off-screen';

const QUALITIES = [0.94, 0.9, 0.86, 0.82, 0.76, 0.7];
const LEAST_QUALITY = 0.65;
const MOST_LETTERS = 1_350_000;

/** How much of a sheet may have become red. */
const MOST_RED = 0.025;
/** Where so much of a view was red before, more of it is to be expected: a carpet goes on under a tripod. */
const RED_GROUND = 0.15;

/** A sheet as JPEG, as good as services take it that want a short text. */
export async function panoramaApiSheetDataURL(sheet: OffscreenCanvas): Promise<string> {
  for (const quality of QUALITIES) {
    const file = await sheet.convertToBlob({ type: 'image/jpeg', quality });
    if (file.size * (4 / 3) > MOST_LETTERS) continue;
    const url = await asDataURL(file);
    if (url.length <= MOST_LETTERS) return url;
  }
  return asDataURL(await sheet.convertToBlob({ type: 'image/jpeg', quality: LEAST_QUALITY }));
}

/** A mask for services that want to know what stays: white there, and black where it is to be repaired. */
export async function panoramaForegroundMaskDataURL(mask: OffscreenCanvas): Promise<string> {
  return pictureOf(mask, { repaired: [0, 0, 0, 255], kept: [255, 255, 255, 255] });
}

/** A mask for models that repaint what is transparent. */
export async function clearedMaskDataURL(mask: OffscreenCanvas): Promise<string> {
  return pictureOf(mask, { repaired: [0, 0, 0, 0], kept: [0, 0, 0, 255] });
}

/** Whether a model has painted the red mark into a sheet. Red that was there before is none. */
export function hasPanoramaRedArtifact(made: ImageData, sent: ImageData): boolean {
  const halves = [0, 1].map(() => ({ samples: 0, before: 0, added: 0 }));
  for (let at = 0; at < made.data.length; at += 16) {
    const half = halves[(at / 4) % made.width < made.width / 2 ? 0 : 1];
    if (!half) continue;
    half.samples += 1;
    if (isStronglyRed(sent.data, at)) half.before += 1;
    else if (isStronglyRed(made.data, at)) half.added += 1;
  }
  const samples = halves.reduce((sum, half) => sum + half.samples, 0);
  const marked = halves.filter((half) => half.before <= RED_GROUND * half.samples);
  return marked.reduce((sum, half) => sum + half.added, 0) > MOST_RED * samples;
}

function isStronglyRed(data: ImageData['data'], at: number): boolean {
  const [red = 0, green = 0, blue = 0] = [data[at], data[at + 1], data[at + 2]];
  return red > 175 && green < 80 && blue < 105 && red > 2.2 * green && red > 1.8 * blue;
}

async function pictureOf(
  mask: OffscreenCanvas,
  { repaired, kept }: Record<'repaired' | 'kept', number[]>,
): Promise<string> {
  const { canvas, context } = emptyCanvas(mask);
  context.drawImage(mask, 0, 0);
  const pixels = context.getImageData(0, 0, mask.width, mask.height);
  for (let at = 0; at < pixels.data.length; at += 4) {
    pixels.data.set((pixels.data[at + 1] ?? 0) > 127 ? repaired : kept, at);
  }
  context.putImageData(pixels, 0, 0);
  return asDataURL(await canvas.convertToBlob({ type: 'image/png' }));
}
