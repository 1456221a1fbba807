import { decodeAside, oneOriginalAtATime } from './decode-aside';
import type { Picture, Size } from './pictures';
import { withSpareWorker } from './spare-worker';

/**
 * The picture at any address with at most `longestSide` pixels on its longer side, and its full size. It is decoded
 * beside the page's own work, and kept nowhere.
 */
export async function loadReduced(address: string, longestSide: number): Promise<{ picture: Picture; full: Size }> {
  try {
    const { full, pictures } = await oneOriginalAtATime(() =>
      withSpareWorker((worker) => decodeAside(worker, { name: address.slice(0, 60), address }, [longestSide])),
    );
    const [picture] = pictures;
    if (!picture) throw new Error('图片解码失败');
    return { picture: Object.assign(picture, { _vdNaturalWidth: full.width, _vdNaturalHeight: full.height }), full };
  } catch (cause) {
    throw new Error('图片加载失败', { cause });
  }
}
