/** The picture formats that a project stores; also the extensions of their files. */
export type ImageFormat = 'png' | 'jpg' | 'webp' | 'gif' | 'avif';

/** A picture with a longer side is refused. */
export const MAX_SIDE = 30_000;

export interface ImageSize {
  w: number;
  h: number;
}

/**
 * The size in pixels that a picture's header gives. Null when there is no rule for the format, and when
 * the end of the picture is not where the data ends: then only decoding shows what there is of it.
 */
export function imageSizeFromHeader(bytes: Uint8Array, format: ImageFormat): ImageSize | null {
  const data = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  return format !== 'avif' && isWhole(data, format) ? sizeIn(data, format) : null;
}

/**
 * The size in which a picture is shown, by its beginning, however much of it is missing. BMP is understood too. A camera
 * that was held upright stores its picture lying.
 */
export function imageSizeFromStart(bytes: Uint8Array): ImageSize | null {
  const data = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const size =
    sizeIn(data, 'png') ?? sizeIn(data, 'gif') ?? sizeIn(data, 'bmp') ?? sizeIn(data, 'jpg') ?? sizeIn(data, 'webp');
  return size && orientationOf(bytes) > 4 ? { w: size.h, h: size.w } : size;
}

/** How the stored pixels have to be turned or mirrored to be shown, as cameras note it: 1 for not at all. */
export function orientationOf(bytes: Uint8Array): number {
  const data = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    for (const { marker, at } of jpegSegments(data)) {
      if (marker === 0xe1 && data.getUint32(at + 2) === tag('Exif')) return orientationIn(data, at + 8);
    }
  } catch (failure) {
    // Notes that end too early say nothing.
    if (!(failure instanceof RangeError)) throw failure;
  }
  return 1;
}

function orientationIn(data: DataView, start: number): number {
  const isLittle = data.getUint16(start) === 0x4949;
  const first = start + data.getUint32(start + 4, isLittle);
  for (let at = first + 2, left = data.getUint16(first, isLittle); left > 0; at += 12, left--) {
    if (data.getUint16(at, isLittle) === 0x0112) return data.getUint16(at + 8, isLittle);
  }
  return 1;
}

function sizeIn(data: DataView, format: keyof typeof SIZES): ImageSize | null {
  if (data.byteLength < 10) return null;
  try {
    return SIZES[format](data);
  } catch (failure) {
    // A header that points past the end of the data.
    if (failure instanceof RangeError) return null;
    throw failure;
  }
}

const SIZES = { png: pngSize, gif: gifSize, bmp: bmpSize, jpg: jpegSize, webp: webpSize };

function isWhole(data: DataView, format: 'png' | 'gif' | 'jpg' | 'webp'): boolean {
  if (data.byteLength < 10) return false;
  if (format === 'png') return endsWith(data, 24, [0x49, 0x45, 0x4e, 0x44]);
  if (format === 'gif') return endsWith(data, 1, [0x3b]);
  if (format === 'jpg') return endsWith(data, 32, [0xff, 0xd9]);
  return data.getUint32(4, true) + 8 <= data.byteLength;
}

function pngSize(data: DataView): ImageSize | null {
  return data.getUint32(0) === 0x89504e47 ? { w: data.getUint32(16), h: data.getUint32(20) } : null;
}

function gifSize(data: DataView): ImageSize | null {
  return data.getUint32(0) === tag('GIF8') ? { w: data.getUint16(6, true), h: data.getUint16(8, true) } : null;
}

function bmpSize(data: DataView): ImageSize | null {
  if (data.getUint16(0) !== 0x424d) return null;
  // One that is stored from the top down has a negative height.
  return { w: Math.abs(data.getInt32(18, true)), h: Math.abs(data.getInt32(22, true)) };
}

function jpegSize(data: DataView): ImageSize | null {
  for (const { marker, at } of jpegSegments(data)) {
    if (isStartOfFrame(marker)) return { w: data.getUint16(at + 5), h: data.getUint16(at + 3) };
  }
  return null;
}

/** The parts of a JPEG before its pixels, with the places where their lengths stand. */
function* jpegSegments(data: DataView): Generator<{ marker: number; at: number }> {
  if (data.getUint16(0) !== 0xffd8) return;
  let at = 2;
  while (at + 8 < data.byteLength) {
    if (data.getUint8(at) !== 0xff) {
      at++;
      continue;
    }
    while (data.getUint8(at) === 0xff) at++;
    const marker = data.getUint8(at++);
    if (marker === 0xd8 || marker <= 0x01 || (marker >= 0xd0 && marker <= 0xd7)) continue;
    const length = data.getUint16(at);
    if (length < 2 || at + length > data.byteLength) return;
    yield { marker, at };
    at += length;
  }
}

function isStartOfFrame(marker: number): boolean {
  return marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;
}

function webpSize(data: DataView): ImageSize | null {
  if (data.byteLength < 30 || data.getUint32(0) !== tag('RIFF')) return null;
  const chunk = data.getUint32(12);
  if (chunk === tag('VP8X')) return { w: 1 + uint24(data, 24), h: 1 + uint24(data, 27) };
  if (chunk === tag('VP8 ')) return { w: data.getUint16(26, true) & 0x3fff, h: data.getUint16(28, true) & 0x3fff };
  if (chunk !== tag('VP8L')) return null;
  // Two numbers of 14 bits each, one less than width and height.
  const sizes = data.getUint32(21, true);
  return { w: 1 + (sizes & 0x3fff), h: 1 + ((sizes >>> 14) & 0x3fff) };
}

function tag(name: string): number {
  return [...name].reduce((number, letter) => number * 256 + letter.charCodeAt(0), 0);
}

function uint24(data: DataView, at: number): number {
  return data.getUint16(at, true) + data.getUint8(at + 2) * 65536;
}

/** Whether an end mark begins within the last `reach` bytes. */
function endsWith(data: DataView, reach: number, mark: number[]): boolean {
  for (let at = data.byteLength - mark.length; at >= Math.max(0, data.byteLength - reach); at--) {
    if (mark.every((byte, place) => data.getUint8(at + place) === byte)) return true;
  }
  return false;
}
