import type { ImageSize } from '../../contract/image-header';
import { aside } from '../aside/provider-worker';
import { imageSizeFromDataURLHeader, liesUpright } from './image-size';

const UPLOAD_MAX_SIDE = 2048;

/** The size of a picture; null for what is none. It is decoded only when its beginning does not tell. */
export async function readImageSize(text: string): Promise<ImageSize | null> {
  return imageSizeFromDataURLHeader(text) ?? aside('decodedSize', text).catch(() => null);
}

/**
 * The picture with at most so many pixels on its longer side, so that it is soon sent: as PNG, which keeps what is
 * transparent, or as JPEG. One that is small enough and lies upright, or that cannot be drawn, comes back as it is.
 */
export async function shrinkDataUrlForUpload(url: string, maxSide = UPLOAD_MAX_SIDE, type = ''): Promise<string> {
  const size = imageSizeFromDataURLHeader(url);
  if (size && Math.max(size.w, size.h) <= maxSide && liesUpright(url)) return url;
  return (await aside('shrunk', { url, maxSide, type }).catch(() => null)) ?? url;
}

/** The picture in its full size, upright for those, too, who do not read how its camera was held. */
export function uprightDataURL(url: string): Promise<string> {
  return shrinkDataUrlForUpload(url, Number.POSITIVE_INFINITY);
}

/** The picture as PNG, for services that read few formats. One that cannot be drawn comes back as it is. */
export async function pngDataURL(url: string): Promise<string> {
  const wanted = { url, maxSide: Number.POSITIVE_INFINITY, type: 'image/png', isRedrawn: true };
  return (await aside('shrunk', wanted).catch(() => null)) ?? url;
}
