import { absolute } from '../../../../shell/workers/job-worker';
import { loadDataURLImage, type Picture, pictureSize, type Size } from '../pictures';
import { MISSING, TOO_LARGE } from './decode';
import { originalsTurn, PHOTOGRAPHS_AT_ONCE } from './original-turns';
import { inSizes } from './resizing';
import { withSpareWorker } from './spare-worker';
import type { PictureWorker } from './worker-client';

/** Where a picture can be had, and what messages call it. */
interface PicturePlace {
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
    if (isPictureMissing(failure)) throw new DOMException(`无法读取图片 ${name}`, MISSING);
    if (isTooLarge(failure)) throw failure;
    const drawable = await loadDataURLImage(address);
    const full = pictureSize(drawable);
    return { full, pictures: inSizes({ drawable, full }, edges) };
  }
}

/** Whether there is no picture where it should be. */
export function isPictureMissing(failure: unknown): boolean {
  return failure instanceof DOMException && failure.name === MISSING;
}

/** Whether a picture is not shown because of its size, which its message tells. */
export function isTooLarge(failure: unknown): boolean {
  return failure instanceof DOMException && failure.name === TOO_LARGE;
}

/**
 * The picture at any address with at most `longestSide` pixels on its longer side, and its full size. It is decoded
 * beside the page's own work, and kept nowhere. A small one need not take all places of `originalsTurn`.
 */
export async function loadReduced(
  address: string,
  longestSide: number,
  places = PHOTOGRAPHS_AT_ONCE,
): Promise<{ picture: Picture; full: Size }> {
  const end = await originalsTurn(places);
  try {
    const { full, pictures } = await withSpareWorker((worker) =>
      decodeAside(worker, { name: address.slice(0, 60), address }, [longestSide]),
    );
    const [picture] = pictures;
    if (!picture) throw new Error('图片解码失败');
    return { picture: Object.assign(picture, { _vdNaturalWidth: full.width, _vdNaturalHeight: full.height }), full };
  } catch (cause) {
    if (isTooLarge(cause)) throw cause;
    throw new Error('图片加载失败', { cause });
  } finally {
    end();
  }
}
