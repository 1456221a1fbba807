import { MISSING } from './decoding';
import { inSizes } from './picture-work';
import { loadDataURLImage, pictureSize, type Size } from './pictures';
import type { PictureWorker } from './worker-client';

/** Where a picture can be had, and what messages call it. */
export interface PicturePlace {
  name: string;
  address: string;
}

/**
 * The picture in each of these sizes, and its full size. The page does a worker's work itself only where that is missing
 * or at a loss: an image element still shows what there is of a file that was cut short.
 */
export async function decodeAside(
  worker: PictureWorker,
  { name, address }: PicturePlace,
  edges: readonly number[],
): Promise<{ full: Size; pictures: ImageBitmap[] }> {
  try {
    return await worker.run('decode', { address: absolute(address), edges });
  } catch (failure) {
    if (failure instanceof DOMException && failure.name === MISSING) throw new Error(`无法读取图片 ${name}`);
    const drawable = await loadDataURLImage(address);
    const full = pictureSize(drawable);
    return { full, pictures: inSizes({ drawable, full }, edges) };
  }
}

/** A worker would look for the page's own addresses beside its script. */
export function absolute(address: string): string {
  return /^(data|blob):/i.test(address) ? address : new URL(address, document.baseURI).href;
}

let previous: Promise<unknown> = Promise.resolve();

/** Runs one after another what decodes whole originals: one of 24 megapixels takes 100 MB. */
export function oneOriginalAtATime<Result>(run: () => Promise<Result>): Promise<Result> {
  const turn = previous.then(run);
  previous = turn.catch(() => {});
  return turn;
}
