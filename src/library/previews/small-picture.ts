import { loadReduced } from '../../canvas/stage/media/decoding/decode-aside';
import { thumbDataURLFromElement } from '../../canvas/stage/media/previews';
import { imageSizeFromDataURLHeader } from '../../providers/pictures/image-size';

/** As wide as previews are, which lists show half as large at the most. */
const PREVIEW_EDGE = 720;
export const PREVIEW_QUALITY = 0.86;

/** A longer text is no small picture: earlier versions kept whole screens. */
const LONGEST = 200_000;

/** In pixels. A short text can be a picture that fills the memory: what is larger than any photograph is left out. */
const MOST = 2 ** 27;

/** A preview as a small JPEG, unless it is small already; empty for what cannot be decoded. */
export async function asPreview(dataURL: string): Promise<string> {
  const { w, h } = imageSizeFromDataURLHeader(dataURL) ?? { w: 0, h: 0 };
  if (w * h > MOST) return '';
  if (dataURL.length <= LONGEST && w && Math.max(w, h) <= 4 * PREVIEW_EDGE) return dataURL;
  const loaded = await loadReduced(dataURL, PREVIEW_EDGE).catch(() => null);
  return loaded ? thumbDataURLFromElement(loaded.picture, PREVIEW_EDGE, PREVIEW_QUALITY) : '';
}
