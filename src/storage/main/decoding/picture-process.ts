import { toNamespacedPath } from 'node:path';
import type { SharpOptions } from 'sharp';
import { MAX_SIDE } from '../../../contract/image-header';
import type { Turned } from '../../../contract/turned';
import { loadLibrary } from './library';
import { withMemory } from './memory';

/** The path of a picture's file, or its bytes. */
export type PictureSource = string | Uint8Array;

export interface Size {
  width: number;
  height: number;
}

/** What the main process can have done in a process for pictures, by name. Each fails for what is no whole picture. */
export interface PictureProcessJobs {
  /** The size of a picture, upright, from its header alone. */
  measure(source: PictureSource): Promise<Size>;
  /** The size as it stands in the file, of a picture that decodes to its end. */
  check(source: PictureSource): Promise<Size>;
  /** How much of a picture is bare white paper, from 0 to 1. */
  paper(source: PictureSource): Promise<number>;
  /** The picture upright as PNG, as it is or at a given width, and its full size. Nobody keeps the file of a brief one. */
  convert(job: { source: PictureSource; width?: number; isBrief?: boolean }): Promise<{ full: Size; png: Uint8Array }>;
  /** The picture as JPEG, on white. */
  jpeg(source: PictureSource): Promise<Uint8Array>;
  /** The picture mirrored and then turned by so many degrees, in a file of the type that its ending says. */
  turn(job: { source: PictureSource; ending: string } & Turned): Promise<Uint8Array>;
  /** A picture's file in which all programs see the same; null for one that is so. */
  settle(job: { source: PictureSource; ending: string }): Promise<Uint8Array | null>;
  /** The picture upright as WebP with at most so many pixels on its longer side, for each of these numbers. */
  reduce(job: { source: PictureSource; edges: readonly number[] }): Promise<{ full: Size; pictures: Uint8Array[] }>;
}

const OPTIONS: SharpOptions = { failOn: 'truncated', sequentialRead: true, limitInputPixels: MAX_SIDE ** 2 };
/** Each colour of white paper is above it, also as scanned. */
const PAPER = 225;
const QUALITY = 82;
/** Of what the user takes away. */
const FINE_QUALITY = 95;
/** Half as much as usual: the file grows by a few per cent, and takes a third of the time. */
const EFFORT = 2;

const sharp = await loadLibrary();

/** Windows finds a file below many folders only by this form of its path, which Node.js otherwise chooses by itself. */
const open = (source: PictureSource) => sharp(typeof source === 'string' ? toNamespacedPath(source) : source, OPTIONS);

const jobs: PictureProcessJobs = {
  measure: async (source) => (await open(source).metadata()).autoOrient,

  async check(source) {
    const { width, height } = await open(source).metadata();
    // Reading the header alone would not notice a missing end.
    await open(source).resize(16).raw().toBuffer();
    return { width, height };
  },

  async paper(source) {
    const pixels = await open(source)
      .flatten({ background: '#fff' })
      .toColourspace('srgb')
      .resize(32, 32, { fit: 'fill' })
      .raw()
      .toBuffer();
    const channels = pixels.length / 32 ** 2;
    const isWhite = (_: unknown, place: number) =>
      pixels.subarray(place * channels, (place + 1) * channels).every((value) => value > PAPER);
    return Array.from({ length: 32 ** 2 }, isWhite).filter(Boolean).length / 32 ** 2;
  },

  async convert({ source, width, isBrief }) {
    const metadata = await open(source).metadata();
    const picture = open(source).autoOrient();
    const png = await withMemory(metadata, () =>
      picture
        .resize({ width })
        .png({ compressionLevel: isBrief ? 2 : 6 })
        .toBuffer(),
    );
    return { full: metadata.autoOrient, png };
  },

  jpeg: (source) => open(source).flatten({ background: '#fff' }).jpeg({ quality: 92 }).toBuffer(),

  async turn({ source, ending, rotation, flipX, flipY }) {
    const picture = open(source).autoOrient().flop(flipX).flip(flipY);
    const isOpaque = ending === '.jpg';
    const turned = picture.rotate(rotation, { background: isOpaque ? '#fff' : 'transparent' });
    const options = { quality: FINE_QUALITY, chromaSubsampling: '4:4:4' };
    const file = isOpaque ? turned.jpeg(options) : ending === '.webp' ? turned.webp(options) : turned.png();
    return withMemory(await open(source).metadata(), () => file.keepIccProfile().toBuffer());
  },

  async settle({ source, ending }) {
    const { format, space, orientation = 1 } = await open(source).metadata();
    // Of a camera's notes, browsers heed those in JPEGs only; and they have other colours than a catalogue for its inks.
    const isSeenAlike = format === 'jpeg' ? space !== 'cmyk' : orientation === 1 || !['png', 'webp'].includes(format);
    return isSeenAlike ? null : jobs.turn({ source, ending, rotation: 0, flipX: false, flipY: false });
  },

  async reduce({ source, edges }) {
    const metadata = await open(source).metadata();
    const inside = (edge: number) => ({ width: edge, height: edge, fit: 'inside', withoutEnlargement: true }) as const;
    const picture = open(source).autoOrient();
    const largest = await withMemory(metadata, () =>
      picture
        .resize(inside(Math.max(...edges)))
        .raw()
        .toBuffer({ resolveWithObject: true }),
    );
    const pictures = edges.map((edge) =>
      sharp(largest.data, { raw: largest.info })
        .resize(inside(edge))
        .webp({ quality: QUALITY, effort: EFFORT })
        .toBuffer(),
    );
    return { full: metadata.autoOrient, pictures: await Promise.all(pictures) };
  },
};

/** One job as it is sent. */
export interface PictureMessage {
  id: number;
  name: keyof PictureProcessJobs;
  job: never;
}

process.parentPort.on('message', async ({ data }: { data: PictureMessage | 'end' }) => {
  if (data === 'end') process.exit();
  const { id, name, job } = data;
  try {
    process.parentPort.postMessage({ id, answer: await jobs[name](job) });
  } catch (failure) {
    process.parentPort.postMessage({ id, failure: String(failure) });
  }
});
