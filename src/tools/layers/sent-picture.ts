import { readImageSize } from '../../providers/pictures/upload';
import { asDataURL } from '../../shell/workers/off-screen';
import { enlarged } from '../enlarging/enlarged';

/** Services that take pictures apart want at least so many pixels on the shorter side. */
const LEAST = 512;

/** A picture as these services take it: large enough, and in one of the formats that they read. */
export async function pictureForLayers(dataURL: string): Promise<string> {
  const size = dataURL && (await readImageSize(dataURL));
  if (!size) throw new Error('没有读取到源图片');
  const factor = Math.max(1, LEAST / Math.min(size.w, size.h));
  if (factor === 1 && /^data:image\/(png|jpe?g);/i.test(dataURL)) return dataURL;
  return asDataURL(await enlarged(dataURL, factor));
}
