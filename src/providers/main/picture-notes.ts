import { crc32, inflateSync } from 'node:zlib';
import { orientationOf } from '../../contract/image-header';
import { imageTypeOf } from '../../contract/image-type';
import { bodyWithoutKeys, hasKey } from '../../shell/main/redaction';

/**
 * A part of a picture's file. A note says something about the picture: where it was taken, by whom, with what. Without
 * it, the same picture is shown.
 */
interface Part {
  bytes: Buffer;
  /** What it says, where it does so. Thousands of packed ones take minutes to be read. */
  note?: () => Buffer;
  /** What lies there in its place: how the camera was held decides on how the picture is shown. */
  instead?: Buffer;
}

const READERS: Record<string, (picture: Buffer) => Iterable<Part>> = {
  'image/png': partsOfPNG,
  'image/jpeg': partsOfJPEG,
  'image/webp': partsOfWebP,
  'image/gif': partsOfGIF,
};

/** The picture without the notes that are unwanted, which are all unless told otherwise. Its pixels stay as they are. */
export function withoutNotes(picture: Buffer, isUnwanted?: (note: Buffer) => boolean): Buffer {
  const read = READERS[imageTypeOf(picture)];
  if (!read) return picture;
  let isChanged = false;
  const left: Buffer[] = [];
  for (const { bytes, note, instead } of read(picture)) {
    const goes = note && (!isUnwanted || isUnwanted(note()));
    isChanged ||= !!goes;
    if (!goes) left.push(bytes);
    else if (instead) left.push(instead);
  }
  if (!isChanged) return picture;
  return imageTypeOf(picture) === 'image/webp' ? announced(left) : Buffer.concat(left);
}

/** A received picture, in whose notes the server may have put the key, as with the request that has made it. */
export function withoutKeysInNotes(picture: Buffer, keys: RegExp): Buffer {
  if (READERS[imageTypeOf(picture)]) return withoutNotes(picture, (note) => hasKey(note.toString('latin1'), keys));
  // In the other formats all parts have to stay where they are.
  return bodyWithoutKeys(picture, keys, (key) => ' '.repeat(key.length));
}

/** What a PNG is shown by, beside its parts in capital letters. */
const SHOWN = /^([A-Z]|(tRNS|gAMA|cHRM|sRGB|iCCP|cICP|sBIT|bKGD|hIST|pHYs|sPLT|mDCV|cLLI|acTL|fcTL|fdAT)$)/;

function* partsOfPNG(picture: Buffer): Generator<Part> {
  yield { bytes: picture.subarray(0, 8) };
  let at = 8;
  for (let isOver = false; !isOver && at + 12 <= picture.length; ) {
    const end = Math.min(at + 12 + picture.readUInt32BE(at), picture.length);
    const bytes = picture.subarray(at, end);
    const name = bytes.toString('latin1', 4, 8);
    const content = bytes.subarray(8, -4);
    if (SHOWN.test(name)) yield { bytes };
    else if (name === 'eXIf') yield { bytes, note: () => content, instead: chunkOfPNG(name, onlyOrientation(content)) };
    else yield { bytes, note: () => unpacked(name, content) };
    isOver = name === 'IEND';
    at = end;
  }
  yield* behind(picture, at);
}

/** The most letters that a packed note is looked through. */
const MOST_LETTERS = 2 ** 22;

/** Texts can be packed, behind their name and what else is said of them. */
function unpacked(name: string, content: Buffer): Buffer {
  const behindNext = (at: number) => content.indexOf(0, at) + 1;
  const text = behindNext(0);
  const starts: Record<string, () => number> = {
    zTXt: () => text + 1,
    iTXt: () => (content[text] ? behindNext(behindNext(text + 2)) : 0),
  };
  const start = starts[name]?.();
  if (!start) return content;
  try {
    return inflateSync(content.subarray(start), { maxOutputLength: MOST_LETTERS });
  } catch {
    return content;
  }
}

function chunkOfPNG(name: string, content?: Buffer): Buffer | undefined {
  if (!content) return;
  const chunk = Buffer.concat([Buffer.alloc(4), Buffer.from(name), content, Buffer.alloc(4)]);
  chunk.writeUInt32BE(content.length);
  chunk.writeUInt32BE(crc32(chunk.subarray(4, -4)), chunk.length - 4);
  return chunk;
}

const START_OF_SCAN = 0xda;
const END = 0xd9;
const COMMENT = 0xfe;

function* partsOfJPEG(picture: Buffer): Generator<Part> {
  yield { bytes: picture.subarray(0, 2) };
  let at = 2;
  while (at + 4 <= picture.length && picture[at] === 0xff && picture[at + 1] !== END) {
    const marker = picture[at + 1];
    // The room before a part may be filled up.
    let end = marker === 0xff ? at + 1 : at + 2 + picture.readUInt16BE(at + 2);
    if (marker === START_OF_SCAN) end = endOfScan(picture, end);
    const bytes = picture.subarray(at, end);
    yield isShown(bytes) ? { bytes } : { bytes, note: () => bytes, instead: orientationIn(bytes) };
    at = end;
  }
  const isOver = picture[at] === 0xff && picture[at + 1] === END;
  // One that is cut short, or not to be understood, stays as it is.
  yield { bytes: picture.subarray(at, isOver ? at + 2 : undefined) };
  if (isOver) yield* behind(picture, at + 2);
}

/** Whether a part of a JPEG has to do with its pixels and their colours. */
function isShown(segment: Buffer): boolean {
  const [, marker = 0] = segment;
  if (marker !== COMMENT && (marker < 0xe0 || marker > 0xef)) return true;
  return /^(JFIF\0|ICC_PROFILE\0|Adobe)/.test(segment.toString('latin1', 4, 16));
}

/** Where the next part begins behind the pixels. Among them the byte has a zero behind it, or a mark of their own. */
function endOfScan(picture: Buffer, start: number): number {
  for (let at = picture.indexOf(0xff, start); at >= 0; at = picture.indexOf(0xff, at + 1)) {
    const marker = picture[at + 1] ?? 0;
    if (marker !== 0 && marker !== 0xff && !(marker >= 0xd0 && marker <= 0xd7)) return at;
  }
  return picture.length;
}

function orientationIn(segment: Buffer): Buffer | undefined {
  if (segment.toString('latin1', 4, 8) === 'Exif') return exifSegment(onlyOrientation(segment.subarray(10)));
}

function exifSegment(content?: Buffer): Buffer | undefined {
  if (!content) return;
  const segment = Buffer.concat([Buffer.from('\xff\xe1\0\0Exif\0\0', 'latin1'), content]);
  segment.writeUInt16BE(segment.length - 2, 2);
  return segment;
}

const ORIENTATION = 18;

/** Of what a camera has noted, only how it was held. Nothing when that was upright. */
function onlyOrientation(noted: Buffer): Buffer | undefined {
  const segment = exifSegment(noted.subarray(0, 60_000));
  const orientation = segment && orientationOf(Buffer.concat([Buffer.of(0xff, 0xd8), segment, Buffer.alloc(8)]));
  if (!orientation || orientation === 1 || orientation > 8) return;
  const only = Buffer.from('4d4d002a00000008000101120003000000010000000000000000', 'hex');
  only.writeUInt16BE(orientation, ORIENTATION);
  return only;
}

const [HAS_EXIF, HAS_XMP] = [0x08, 0x04];

function* partsOfWebP(picture: Buffer): Generator<Part> {
  yield { bytes: picture.subarray(0, 12) };
  let at = 12;
  while (at + 8 <= picture.length) {
    const length = picture.readUInt32LE(at + 4);
    const bytes = picture.subarray(at, at + 8 + length + (length % 2));
    const name = bytes.toString('latin1', 0, 4);
    const content = bytes.subarray(8);
    if (/^(VP8[ LX]|ICCP|ALPH|ANIM|ANMF)$/.test(name)) yield { bytes };
    else yield { bytes, note: () => content, instead: name === 'EXIF' ? exifOfWebP(content) : undefined };
    at += bytes.length;
  }
}

function exifOfWebP(content: Buffer): Buffer | undefined {
  // Some begin as in a JPEG.
  const only = onlyOrientation(content.toString('latin1', 0, 4) === 'Exif' ? content.subarray(6) : content);
  if (!only) return;
  const head = Buffer.from('EXIF\0\0\0\0');
  head.writeUInt32LE(only.length, 4);
  return Buffer.concat([head, only]);
}

/** A WebP says at its beginning how long it is, and which notes it has. */
function announced(parts: Buffer[]): Buffer {
  const picture = Buffer.concat(parts);
  picture.writeUInt32LE(picture.length - 8, 4);
  const names = parts.map((part) => part.toString('latin1', 0, 4));
  if (names[1] !== 'VP8X') return picture;
  const flags = (names.includes('EXIF') ? HAS_EXIF : 0) | (names.includes('XMP ') ? HAS_XMP : 0);
  picture.writeUInt8((picture.readUInt8(20) & ~(HAS_EXIF | HAS_XMP)) | flags, 20);
  return picture;
}

function* partsOfGIF(picture: Buffer): Generator<Part> {
  const coloursAt = (at: number) => ((picture[at] ?? 0) & 0x80 ? 3 * 2 ** (((picture[at] ?? 0) & 7) + 1) : 0);
  let at = 13 + coloursAt(10);
  yield { bytes: picture.subarray(0, at) };
  while (at < picture.length && picture[at] !== 0x3b) {
    const isPicture = picture[at] === 0x2c;
    const label = picture[at + 1];
    let end = at + (isPicture ? 11 + coloursAt(at + 9) : 2);
    while (picture[end]) end += 1 + (picture[end] ?? 0);
    const bytes = picture.subarray(at, end + 1);
    // An application's part also says how often the picture is played.
    const isNote =
      !isPicture && (label === 0xfe || (label === 0xff && !/NETSCAPE|ANIMEXTS/.test(bytes.toString('latin1', 3, 14))));
    yield isNote ? { bytes, note: () => bytes } : { bytes };
    at = end + 1;
  }
  yield { bytes: picture.subarray(at, at + 1) };
  yield* behind(picture, at + 1);
}

/** What follows a picture's end, as the film that some telephones put there. */
function* behind(picture: Buffer, end: number): Generator<Part> {
  const bytes = picture.subarray(end);
  if (bytes.length > 0) yield { bytes, note: () => bytes };
}
