import { clamp } from '../../../contract/numbers';
import type { Book } from '../plan/book';
import { type LayoutPage, layoutPageDimensions, layoutPagePlan } from '../plan/page-plan';
import { coverPieces } from './cover-page';
import { pageFrame, sheetBelowHead } from './frame';
import { furnishingPieces } from './furnishing-pages';
import { mediaPieces } from './media-page';
import { paintPage } from './paint-on-screen';
import type { PagePiece } from './piece';
import { type Sheet, sheetOf } from './sheet';
import { loadTypefaces, setText } from './type';

/** The room that a drawn page is to fit into, in pixels. A side that is not given is the page's own. */
export interface PageRoom {
  width?: number;
  height?: number;
  signal?: AbortSignal;
}

interface DrawnPage {
  /** Whoever is done with it sets its width to 0: its memory stays taken otherwise until the browser looks for it. */
  canvas: HTMLCanvasElement;
  /** What the pictures are called that could not be read. The rest of the page is as it should be. */
  unread: string[];
}

/** Draws one page of a book, counted from 0; the last one where there are fewer. It is for the screen. */
export async function renderLayoutPage(book: Book, page: number, room: PageRoom = {}): Promise<DrawnPage> {
  const pieces = await piecesOfPage(book, page);
  const { scale, ...size } = sizeIn(book, room);
  const canvas = Object.assign(document.createElement('canvas'), size);
  // It is read back at once: from the memory of the graphics card, that would hold up the page.
  const pen = canvas.getContext('2d', { alpha: false, willReadFrequently: true });
  if (!pen) throw new Error('版式页面过大，无法生成');
  const paper = { projectPath: book.projectPath, scale, signal: room.signal };
  return { canvas, unread: await paintPage(pen, pieces, paper) };
}

/** How large a book's pages are drawn to fit into some room, in pixels, and how many of these a unit of theirs has. */
export function sizeIn({ layout }: Book, { width, height }: Pick<PageRoom, 'width' | 'height'>) {
  const { w, h } = layoutPageDimensions(layout.aspect);
  const scale = Math.min((width || w) / w, (height || h) / h);
  return { scale, width: Math.max(1, Math.round(w * scale)), height: Math.max(1, Math.round(h * scale)) };
}

/** All that stands on a page, the lowest first. */
export async function piecesOfPage(book: Book, wanted: number): Promise<PagePiece[]> {
  await loadTypefaces();
  const sheet = sheetOf(book.layout);
  const plan = layoutPagePlan(book.layout, book.softs);
  const place = { page: clamp(Math.round(wanted) || 0, 0, plan.length - 1), pages: plan.length };
  const page = plan[place.page];
  const { width, height, style } = sheet;
  const ground = { x: 0, y: 0, width, height, fill: style.bg };
  if (!page) return [ground];
  if (page.kind === 'cover') return [ground, ...(await coverPieces(page, book, sheet, place))];
  return [
    ground,
    ...pageFrame(page, book, sheet, place),
    ...(await contentOf(page, book, sheetBelowHead(page, sheet))),
  ];
}

async function contentOf(page: Exclude<LayoutPage, { kind: 'cover' }>, book: Book, sheet: Sheet): Promise<PagePiece[]> {
  if (page.kind === 'media') return mediaPieces(page, book, sheet);
  if (page.kind !== 'empty') return furnishingPieces(page, book, sheet);
  const { margin, top, width, unit, style } = sheet;
  return [
    setText(
      '把效果图和软装提取与选品连线到排版节点，即可自动生成选品页与清单页。',
      { size: unit * 0.014, color: style.muted },
      { x: margin, y: top + 30, width: width - 2 * margin, most: 3 },
    ),
  ];
}
