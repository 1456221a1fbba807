import { loadReduced } from '../../canvas/stage/media/decoding/aside';
import { thumbDataURLFromElement } from '../../canvas/stage/media/previews';

/** As wide as previews are, which lists show half as large at the most. */
const PREVIEW_EDGE = 720;
export const PREVIEW_QUALITY = 0.86;

/** A longer text is no small picture: earlier versions kept whole screens. */
const LONGEST = 200_000;

/** A preview as a small JPEG, unless it is small already; empty for what cannot be decoded. */
export async function asPreview(dataURL: string): Promise<string> {
  if (dataURL.length <= LONGEST) return dataURL;
  const loaded = await loadReduced(dataURL, PREVIEW_EDGE).catch(() => null);
  return loaded ? thumbDataURLFromElement(loaded.picture, PREVIEW_EDGE, PREVIEW_QUALITY) : '';
}
