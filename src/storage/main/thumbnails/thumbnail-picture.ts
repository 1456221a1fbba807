import { type ImageSize, imageSizeFromHeader } from '../../../contract/image-header';

export const THUMBNAIL_FORMATS = ['png', 'jpg', 'webp'] as const;

/** A thumbnail as the window sends it, with the full size of the picture that it was made from; 0 where not known. */
export interface ThumbnailPayload {
  dataURL: string;
  width: number;
  height: number;
}

export interface ThumbnailPicture {
  bytes: Buffer;
  format: (typeof THUMBNAIL_FORMATS)[number];
}

/** The picture in a data URL; null when it holds none of the formats for thumbnails. */
export function decodeThumbnail(dataURL: string): ThumbnailPicture | null {
  const [head, png, jpg] = /^data:image\/(?:(png)|(jpe?g)|webp);base64,(?=.)/i.exec(dataURL) ?? [];
  if (!head) return null;
  return { bytes: Buffer.from(dataURL.slice(head.length), 'base64'), format: png ? 'png' : jpg ? 'jpg' : 'webp' };
}

/** Null for what is no whole picture: after a power cut, a file can be there and hold nothing but zeros. */
function thumbnailSize(bytes: Buffer): ImageSize | null {
  return THUMBNAIL_FORMATS.map((format) => imageSizeFromHeader(bytes, format)).find((size) => size !== null) ?? null;
}

/**
 * Whether this is a whole picture of about the size of its tier. A project can come from a stranger, and a picture of a few
 * hundred bytes can fill the memory of the page.
 */
export function fitsTier(bytes: Buffer, tier: number): boolean {
  const size = thumbnailSize(bytes);
  return size !== null && Math.max(size.w, size.h) <= 2 * tier;
}

/**
 * Whether a picture is too small to stand for the largest tier, though what it was made from has more to show.
 * It would be found ever after, and its card stay blurred.
 */
export function wouldBlur(bytes: Buffer, full: { width: number; height: number }): boolean {
  const own = thumbnailSize(bytes);
  const longest = Math.max(full.width, full.height) || Number.POSITIVE_INFINITY;
  // The sides of a reduced picture are rounded.
  return !own || Math.max(own.w, own.h) < Math.min(1024, longest) - 1;
}
