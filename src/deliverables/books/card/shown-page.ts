import { followMutations } from '../../../canvas/stage/after-mutation';
import { mediaSourceToken } from '../../../canvas/stage/media/sources';
import type { MadePicture } from '../../../canvas/stage/node-pictures';
import { clamp } from '../../../contract/numbers';
import { asDataURL } from '../../../shell/workers/off-screen';
import { canvasDataURL } from '../../../storage/export/picture-text';
import { layoutPageFile } from '../pages/draw-to-file';
import { today } from '../pages/frame';
import { THUMB_EDGE } from '../pages/loading';
import { renderLayoutPage } from '../pages/pieces-of-page';
import { type Book, takeBook } from '../plan/book';
import { layoutPagePlan } from '../plan/page-plan';
import type { LayoutNode } from './layout-node';

interface Shown {
  book: Book;
  /** Counted from 0, and how many there are. */
  page: number;
  pages: number;
  /** Another one for every other look of the page. */
  version: string;
  /** What the card held when it was taken, and after which change of the canvas that was. */
  layout: LayoutNode['vdLayout'];
  change: number;
}

const shown = new WeakMap<LayoutNode, Shown>();

/** Cards are drawn and asked far more often than anything changes. */
let change = 0;

/** Lets the cards of books follow what their pictures and their furnishing have become. */
export function startShownPages(): void {
  followMutations('index', bookHasChanged);
}

/** What a book consists of has changed: its card is asked anew. */
export function bookHasChanged(): void {
  change += 1;
}

/** The book of a card as it is now, and its page that the card shows. */
export function shownPage(card: LayoutNode): Shown {
  const known = shown.get(card);
  if (known?.change === change && known.layout === card.vdLayout) return known;
  const book = takeBook(card);
  const pages = layoutPagePlan(book.layout, book.softs).length;
  const page = clamp(card.vdLayoutDesiredPage, 0, pages - 1);
  const made = [...book.pictures.values()].map(({ version }) => version);
  const version = JSON.stringify([page, today(), book.layout, book.softs, made], (_, value) =>
    typeof value === 'string' && value.startsWith('data:') ? mediaSourceToken(value) : value,
  );
  const now = { book, page, pages, version, change, layout: card.vdLayout };
  shown.set(card, now);
  return now;
}

/** The page as a picture: the card shows it, and so does whoever takes the card for one. */
export function pageAsPicture(card: LayoutNode): MadePicture {
  const { book, page, version } = shownPage(card);
  return {
    version,
    async make(pixels) {
      const room = { width: pixels, height: pixels };
      if (!pixels || pixels > THUMB_EDGE) return asDataURL((await layoutPageFile(book, page, room)).file);
      const { canvas } = await renderLayoutPage(book, page, room);
      const picture = await canvasDataURL(canvas, 'image/jpeg');
      canvas.width = 0;
      return picture;
    },
  };
}
