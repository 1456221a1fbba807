import { extname } from 'node:path';
import type { ImageSize } from '../../../contract/image-header';
import type { Turned } from '../../../contract/turned';
import { turnsByKey } from '../../../contract/turns';
import { type DecodingProcess, ProcessGone, startDecodingProcess } from './decoding-process';
import type { PictureSource, Size } from './picture-process';

/** After so many milliseconds without work, the process gives its memory back. */
const PATIENCE = 10_000;

const { inTurn } = turnsByKey();

let shared: DecodingProcess | undefined;
let jobs = 0;
let timer: NodeJS.Timeout | undefined;

/** The size of a picture that decodes to its end; null for one that does not. */
export async function decodedSize(bytes: Buffer): Promise<ImageSize | null> {
  const size = await work((process) => process.run('check', bytes));
  return size && { w: size.width, h: size.height };
}

/** The size of a picture's file, upright, from its header alone; null for a file that is none. */
export function headerSize(path: string): Promise<Size | null> {
  return work((process) => process.run('measure', path));
}

/** Whether a picture is a plan or a sketch: mostly bare paper. */
export async function isDrawing(bytes: Buffer): Promise<boolean> {
  const paper = await work((process) => process.run('paper', bytes));
  return paper !== null && paper > 0.5;
}

/** The picture upright at a given width, with the full size; null when it cannot be decoded. */
export async function miniature(bytes: Buffer, width: number): Promise<(ImageSize & { png: Buffer }) | null> {
  const made = await work((process) => process.run('convert', { source: bytes, width }));
  return made && { png: Buffer.from(made.png), w: made.full.width, h: made.full.height };
}

/** The picture upright as PNG; null when it cannot be decoded. A brief one is made for a moment, and in half the time. */
export async function uprightPNG(bytes: Buffer, { isBrief = false } = {}): Promise<Buffer | null> {
  const made = await work((process) => process.run('convert', { source: bytes, isBrief }));
  return made && Buffer.from(made.png);
}

/** The picture as JPEG; null when it cannot be decoded. */
export async function jpegOf(bytes: Buffer): Promise<Uint8Array | null> {
  return work((process) => process.run('jpeg', bytes));
}

/** The picture mirrored and turned, in a file of the same type; null when it cannot be decoded. */
export function turnedPicture(source: PictureSource, ending: string, turned: Turned): Promise<Uint8Array | null> {
  return work((process) => process.run('turn', { source, ending, ...turned }));
}

/** What to store of a picture's file that the page would show in another way than this; null for one to be left as it is. */
export function settledPicture(path: string): Promise<Uint8Array | null> {
  return work((process) => process.run('settle', { source: path, ending: extname(path) }));
}

/** The picture upright in small sizes, each the longer side in pixels; null when it cannot be decoded. */
export function reducedPictures(
  source: PictureSource,
  edges: readonly number[],
): Promise<{ full: Size; pictures: Uint8Array[] } | null> {
  return work((process) => process.run('reduce', { source, edges }));
}

/**
 * Has a picture worked on in the process for all. Should that end, each picture that was under way gets a process of its
 * own: only the one that ends this, too, cannot be decoded.
 */
async function work<Answer>(run: (process: DecodingProcess) => Promise<Answer>): Promise<Answer | null> {
  clearTimeout(timer);
  jobs += 1;
  try {
    if (!shared?.isRunning()) shared = startDecodingProcess();
    return await run(shared).catch((failure) => {
      if (failure instanceof ProcessGone) return inTurn('alone', () => workAlone(run));
      throw failure;
    });
  } catch (failure) {
    if (failure instanceof ProcessGone) console.warn('[pictures] a picture cannot be decoded:', failure.message);
    return null;
  } finally {
    jobs -= 1;
    if (jobs === 0) timer = setTimeout(dismiss, PATIENCE);
  }
}

async function workAlone<Answer>(run: (process: DecodingProcess) => Promise<Answer>): Promise<Answer> {
  const own = startDecodingProcess();
  return run(own).finally(own.end);
}

function dismiss(): void {
  shared?.end();
  shared = undefined;
}
