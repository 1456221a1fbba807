import { type ImageFormat, type ImageSize, imageSizeFromHeader } from '../../../contract/image-header';
import { decodedSize } from './decoder';

export const PNG_SIG = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const JPEG_START = Buffer.from([0xff, 0xd8, 0xff]);
const JPEG_END = Buffer.from([0xff, 0xd9]);
/** Engines put little after a picture; an end mark further away belongs to a picture inside the picture. */
const JPEG_END_REACH = 65_536;
const MAX_SIDE = 30_000;

/** Where in some data a picture begins. */
export interface DetectedPayload {
  format: ImageFormat;
  start: number;
}

export interface ValidatedPayload extends ImageSize {
  payload: Buffer;
}

/** Plain and URL-safe digits, with white space between them and without the filling at the end: all decode. */
export function decodeBase64Image(text: string): Buffer {
  return Buffer.from(text, 'base64');
}

/** Finds the picture in data that may have a few foreign bytes before it. Null when there is no whole one. */
export function detectImagePayload(bytes: Buffer): DetectedPayload | null {
  if (bytes.length < 12) return null;
  for (const [format, find] of FINDERS) {
    const start = find(bytes);
    if (start !== null) return { format, start };
  }
  return null;
}

/** Cuts the picture out and measures it; a size of 0 is not known. Null when it cannot be shown. */
export async function validateImagePayload(
  bytes: Buffer,
  { format, start }: DetectedPayload,
): Promise<ValidatedPayload | null> {
  const payload = bytes.subarray(start);
  const size = imageSizeFromHeader(payload, format);
  if (size) {
    const fits = size.w > 0 && size.h > 0 && size.w <= MAX_SIDE && size.h <= MAX_SIDE;
    return fits ? { payload, ...size } : null;
  }
  const decoded = await decodedSize(payload);
  if (decoded) return { payload, ...decoded };
  return format === 'png' || format === 'jpg' ? null : { payload, w: 0, h: 0 };
}

const FINDERS: Array<[ImageFormat, (bytes: Buffer) => number | null]> = [
  ['png', findPNG],
  ['jpg', findJPEG],
  ['webp', findWebP],
  ['gif', (bytes) => found(bytes.indexOf('GIF8'))],
  ['avif', findAVIF],
];

function findPNG(bytes: Buffer): number | null {
  const start = bytes.indexOf(PNG_SIG);
  return start >= 0 && bytes.indexOf('IEND', start + PNG_SIG.length) >= 0 ? start : null;
}

function findJPEG(bytes: Buffer): number | null {
  const start = bytes.indexOf(JPEG_START);
  if (start < 0) return null;
  const from = Math.max(start + 2, bytes.length - JPEG_END_REACH);
  return bytes.indexOf(JPEG_END, from) >= 0 ? start : null;
}

function findWebP(bytes: Buffer): number | null {
  const start = bytes.indexOf('RIFF');
  if (start < 0 || start + 12 > bytes.length || bytes.toString('latin1', start + 8, start + 12) !== 'WEBP') return null;
  return start + 8 + bytes.readUInt32LE(start + 4) <= bytes.length ? start : null;
}

function findAVIF(bytes: Buffer): number | null {
  const brand = bytes.indexOf('ftyp');
  if (brand < 4 || !['avif', 'avis'].includes(bytes.toString('latin1', brand + 4, brand + 8))) return null;
  return brand - 4;
}

function found(place: number): number | null {
  return place < 0 ? null : place;
}
