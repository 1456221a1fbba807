import { type ImageSize, imageSizeFromStart } from '../../../contract/image-header';
import type { ImageServiceRequests } from '../../../contract/image-services';

const SHORT_EDGES: Record<string, number> = { '1k': 1024, '2k': 2048, '4k': 4096 };
const ORIENTATION = 0x0112;

/** How large the enlarged picture is to be. Fails for a picture that cannot be measured. */
export function outputSize({
  imageDataURL,
  resolution = '',
  targetShortEdge,
}: ImageServiceRequests['topaz302:upscale']['payload']): { width: number; height: number } {
  const { w, h } = shownSize(Buffer.from(imageDataURL.slice(imageDataURL.indexOf(',') + 1), 'base64'));
  const scale = (targetShortEdge || (SHORT_EDGES[resolution] ?? 2048)) / Math.min(w, h);
  return { width: Math.max(1, Math.round(w * scale)), height: Math.max(1, Math.round(h * scale)) };
}

/** The size in which the picture is shown: a camera that was held upright stores it lying. */
function shownSize(picture: Buffer): ImageSize {
  const size = imageSizeFromStart(picture);
  if (!size || size.w === 0 || size.h === 0) throw new Error('无法读取图片尺寸，图片可能已损坏，没有提交放大');
  return isTurned(picture) ? { w: size.h, h: size.w } : size;
}

function isTurned(picture: Buffer): boolean {
  const start = picture.subarray(0, 65_536).indexOf('Exif\0\0');
  if (start < 0) return false;
  const notes = picture.subarray(start + 6);
  const isLittle = notes.toString('latin1', 0, 2) === 'II';
  const short = (at: number) => (isLittle ? notes.readUInt16LE(at) : notes.readUInt16BE(at));
  try {
    const first = isLittle ? notes.readUInt32LE(4) : notes.readUInt32BE(4);
    for (let at = first + 2, left = short(first); left > 0; at += 12, left--) {
      if (short(at) === ORIENTATION) return short(at + 8) > 4;
    }
  } catch {
    // Notes that end too early say nothing.
  }
  return false;
}
