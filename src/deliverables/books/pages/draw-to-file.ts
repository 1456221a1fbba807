import { absolute } from '../../../shell/workers/job-worker';
import { jobsAside } from '../../../shell/workers/jobs-aside';
import { canvasFile } from '../../../storage/export/picture-text';
import type { Book } from '../plan/book';
import { addressOf } from './loading';
import type { PageFace, PageJobs } from './page-worker';
import type { PagePiece } from './piece';
import { type PageRoom, piecesOfPage, renderLayoutPage, sizeIn } from './pieces-of-page';

/** Pages are drawn by turns: while one is written as a file, the pictures of the next are read. */
const turns = Array.from({ length: 2 }, () =>
  jobsAside<PageJobs>(() => new Worker(new URL('./page-worker.ts', import.meta.url), { type: 'module' })),
);

/** Looked up once: the page has hundreds of other rules. */
let faces: PageFace[] | undefined;

interface PageFile extends Pick<PageRoom, 'width' | 'height'> {
  type?: 'image/jpeg' | 'image/png';
}

/**
 * One page of a book as a file, with what its pictures are called that could not be read. It is drawn beside
 * the page's own work, which paper of this size would hold up; all pages share its memory.
 */
export async function layoutPageFile(
  book: Book,
  page: number,
  { type = 'image/jpeg', ...room }: PageFile = {},
): Promise<{ file: Blob; unread: string[] }> {
  const found = await Promise.all((await piecesOfPage(book, page)).map((piece) => withAddress(piece, book)));
  try {
    faces ??= bookFaces();
    const job = { pieces: found, ...sizeIn(book, room), type, faces };
    const inTurn = turns[page % turns.length] ?? turns[0];
    if (!inTurn) throw new Error('no worker');
    return await inTurn('draw', job);
  } catch (failure) {
    console.warn('[book] a page is drawn by the window itself', failure);
    const { canvas, unread } = await renderLayoutPage(book, page, room);
    const file = await canvasFile(canvas, type);
    canvas.width = 0;
    return { file, unread };
  }
}

/** A picture that cannot be had has none: nothing is read for it. */
async function withAddress(piece: PagePiece, { projectPath }: Book): Promise<PagePiece> {
  if (!('picture' in piece)) return piece;
  const { turned, name } = piece.picture;
  const src = await addressOf(piece.picture, projectPath).then(absolute, () => 'data:,');
  return { ...piece, picture: { src, turned, name } };
}

/** The typefaces of the page's styles: a worker has none of them. */
function bookFaces(): PageFace[] {
  return [...document.styleSheets].flatMap((sheet) =>
    [...sheet.cssRules].flatMap((rule): PageFace[] => {
      if (!(rule instanceof CSSFontFaceRule)) return [];
      const value = (name: string) => rule.style.getPropertyValue(name);
      const family = value('font-family').replaceAll(/["']/g, '');
      const [, file] = /url\(["']?([^"')]+)/.exec(value('src')) ?? [];
      if (!file || !family.startsWith('VIRDA')) return [];
      const address = new URL(file, sheet.href ?? document.baseURI).href;
      return [{ family, address, weight: value('font-weight'), range: value('unicode-range') || 'U+0-10FFFF' }];
    }),
  );
}
