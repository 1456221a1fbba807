import { type ImageFormat, type ImageSize, imageSizeFromHeader, MAX_SIDE } from '../../../contract/image-header';
import { decodedSize } from '../decoding/decoder';

const PNG_SIG = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const JPEG_START = Buffer.from([0xff, 0xd8, 0xff]);
const JPEG_END = Buffer.from([0xff, 0xd9]);
/** Engines put little after a picture. An end mark further away can belong to a picture inside the picture. */
const JPEG_END_REACH = 65_536;

/** Where in some data a picture begins. */
export interface DetectedPayload {
  format: ImageFormat;
  start: number;
}

interface ValidatedPayload extends ImageSize {
  payload: Buffer;
}

/** Plain and URL-safe digits, with white space between them and without the filling at the end: all decode. */
export function decodeBase64Image(text: string): Buffer {
  return Buffer.from(text, 'base64');
}

/**
 * Finds the picture in data that may have a few foreign bytes before it. Null when there is no whole one.
 * Photographs often hold a small preview in a format of its own: the picture that begins first holds the others.
 */
export function detectImagePayload(bytes: Buffer): DetectedPayload | null {
  if (bytes.length < 12) return null;
  let first: DetectedPayload | null = null;
  for (const [format, find] of FINDERS) {
    const start = find(bytes);
    if (start !== null && (!first || start < first.start)) first = { format, start };
    // Nothing can begin earlier, and each look through a photograph takes its time.
    if (start === 0) break;
  }
  return first;
}

/** Whether a picture of this size can be stored. */
export function fits({ w, h }: ImageSize): boolean {
  return w > 0 && h > 0 && w <= MAX_SIDE && h <= MAX_SIDE;
}

/** Cuts the picture out and measures it; a size of 0 is not known. Null when it cannot be shown. */
export async function validateImagePayload(
  bytes: Buffer,
  { format, start }: DetectedPayload,
): Promise<ValidatedPayload | null> {
  const payload = bytes.subarray(start);
  const size = imageSizeFromHeader(payload, format);
  if (size) return fits(size) ? { payload, ...size } : null;
  const decoded = await decodedSize(payload);
  if (decoded) return { payload, ...decoded };
  return format === 'png' || format === 'jpg' ? null : { payload, w: 0, h: 0 };
}

/**
 * Cuts the picture out of a file of the user's and measures it; null when it is broken. What comes from an engine is kept
 * even when nobody here can decode it; a file that was cut short can be had once more.
 */
export async function validateImageFile(bytes: Buffer, detected: DetectedPayload): Promise<ValidatedPayload | null> {
  const valid = await validateImagePayload(bytes, detected);
  const isDecoded = !!valid && valid.w > 0;
  // The page decodes also an AVIF with more colours than the decoder here can.
  return isDecoded || (valid && detected.format === 'avif' && hasAllBoxes(valid.payload)) ? valid : null;
}

const FINDERS: Array<[ImageFormat, (bytes: Buffer) => number | null]> = [
  ['jpg', findJPEG],
  ['png', findPNG],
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
  return bytes.indexOf(JPEG_END, from) >= 0 || reachesItsEnd(bytes, start) ? start : null;
}

/** Whether a JPEG is whole although much follows it: phones put a film of some megabytes behind a photograph. */
function reachesItsEnd(bytes: Buffer, start: number): boolean {
  let at = start + 2;
  while (true) {
    at = bytes.indexOf(0xff, at);
    if (at < 0 || at + 4 > bytes.length) return false;
    const marker = bytes.readUInt8(at + 1);
    if (marker === 0xd9) return true;
    // Between the segments lies the picture's data, where these stand for themselves and have no length.
    if (marker === 0xff) at += 1;
    else if (marker <= 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2;
    else at += 2 + bytes.readUInt16BE(at + 2);
  }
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

/** Whether the last part of an AVIF, which says how long it is, ends within the data. */
function hasAllBoxes(payload: Buffer): boolean {
  let at = 0;
  while (at + 8 <= payload.length) {
    const length = payload.readUInt32BE(at);
    // It reaches to the end, or is too long for a picture.
    if (length < 8) return length === 0;
    at += length;
  }
  return at <= payload.length;
}

function found(place: number): number | null {
  return place < 0 ? null : place;
}
