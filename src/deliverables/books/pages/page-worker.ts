/*
 * Draws one page after another on a shared canvas in a worker and answers with an image file and
 * the names of unread pictures. Typefaces are loaded before the first page, since a text drawn
 * earlier would get a fallback font. Each job waits for the one before it.
 */
import { decodeAtLeast } from '../../../canvas/stage/media/decoding/decode';
import { emptyCanvas } from '../../../shell/workers/off-screen';
import { serveJobs } from '../../../shell/workers/serve-jobs';
import { drawPieces, type ReadyPicture } from './draw-pieces';
import type { PagePiece } from './piece';

/** A typeface as the page has it. */
export interface PageFace {
  family: string;
  address: string;
  weight: string;
  range: string;
}

export interface PageJobs {
  /** A page as a file, and what its pictures are called that could not be read. */
  draw(job: {
    /** Their pictures have addresses. */
    pieces: readonly PagePiece[];
    width: number;
    height: number;
    scale: number;
    type: 'image/jpeg' | 'image/png';
    faces: readonly PageFace[];
  }): Promise<{ file: Blob; unread: string[] }>;
}

const QUALITY = 0.94;

/** All pages are drawn on the same paper, one after the other. */
let paper: ReturnType<typeof emptyCanvas> | undefined;
let turn: Promise<unknown> = Promise.resolve();
let typefaces: Promise<unknown> | undefined;

serveJobs<PageJobs>({
  draw(job) {
    // Drawing pauses at awaits, so two jobs at once would mix on the one canvas. The queue goes on
    // from a promise whose failure is swallowed: the caller still gets the error, and the next job
    // still runs.
    const drawn = turn.then(() => draw(job));
    turn = drawn.catch(() => {});
    return drawn;
  },
});

const draw: PageJobs['draw'] = async ({ pieces, width, height, scale, type, faces }) => {
  // The first job's faces serve all later ones; what those bring is not looked at.
  typefaces ??= Promise.all(faces.map(addFace));
  await typefaces;
  const isSame = paper?.canvas.width === width && paper.canvas.height === height;
  paper = isSame && paper ? paper : emptyCanvas({ width, height });
  const { canvas, context } = paper;
  // A canvas kept for the same size still has the last page and its settings on it.
  context.reset();
  const unread = await drawPieces(context, pieces, { scale, read: ({ src }, pixels) => read(src, pixels) });
  return { file: await canvas.convertToBlob({ type, quality: QUALITY }), unread };
};

async function read(address: string, pixels: number): Promise<ReadyPicture> {
  const { drawable } = await decodeAtLeast(address, pixels);
  const { width, height } = drawable;
  return { drawable, size: { width, height }, letGo: () => drawable.close() };
}

async function addFace({ family, address, weight, range }: PageFace): Promise<void> {
  const face = new FontFace(family, `url("${address}")`, { weight, unicodeRange: range });
  (self as unknown as { fonts: FontFaceSet }).fonts.add(face);
  await face.load();
}
