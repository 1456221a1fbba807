import type { Size } from '../../../canvas/stage/media/pictures';
import type { Box } from '../../../canvas/stage/view/box';
import { captionOf } from '../config/items';
import type { Book, BookPicture } from '../plan/book';
import { layoutPageCopy, type PageWords } from '../plan/page-copy';
import type { MediaPage } from '../plan/page-plan';
import { shapeOf } from './loading';
import type { PagePiece } from './pieces';
import { arrangeRows, type Rows } from './rows';
import type { Sheet } from './sheet';
import { setText } from './type';

/** Of a picture that cannot be read. */
const USUAL_SHAPE = 1.5;

/** Pictures, each whole and with its caption, and the page's words below or beside them: where they leave more room. */
export async function mediaPieces(page: MediaPage, book: Book, sheet: Sheet): Promise<PagePiece[]> {
  const pictures = page.items.map(
    (item): BookPicture => book.pictures.get(item) ?? { src: item.src, name: item.label },
  );
  const shapes = await Promise.all(pictures.map((picture) => shapeOf(picture, book.projectPath)));
  const words = layoutPageCopy(book.layout, page);
  const { rows, copy } = arrangement(
    shapes.map((shape = USUAL_SHAPE) => shape),
    words,
    sheet,
  );
  const captions = page.items.map(captionOf);
  return [
    ...pictures.flatMap((picture, place) => {
      const box = rows.boxes[place];
      return box
        ? pictureWithCaption(
            picture,
            captions[place] ?? '',
            { ...box, x: box.x + sheet.margin, y: box.y + sheet.top },
            sheet,
          )
        : [];
    }),
    ...copy,
  ];
}

function pictureWithCaption(picture: BookPicture, caption: string, box: Box, { unit, style }: Sheet): PagePiece[] {
  const type = { size: unit * 0.0092, weight: 500, color: style.ink } as const;
  return [
    { ...box, picture, fit: 'contain', ground: style.panel },
    setText(caption, type, { x: box.x, y: box.y + box.height + type.size * 0.6, width: box.width }),
  ];
}

interface Arrangement {
  rows: Rows;
  copy: PagePiece[];
}

function arrangement(shapes: readonly number[], words: PageWords, sheet: Sheet): Arrangement {
  const [below, beside] = [wordsBelow(shapes, words, sheet), wordsBeside(shapes, words, sheet)];
  return beside && beside.rows.area > below.rows.area ? beside : below;
}

function spaceFor({ width, height }: Size, { unit, width: page }: Sheet) {
  return { width, height, gap: page * 0.01, strip: unit * 0.02 };
}

function wordsBelow(shapes: readonly number[], words: PageWords, sheet: Sheet): Arrangement {
  const { margin, top, bottom, width } = sheet;
  const room = { width: width - 2 * margin, height: bottom - top };
  const high = copyPieces(words, { x: 0, y: 0, width: room.width }, sheet).height;
  const rows = arrangeRows(shapes, spaceFor({ ...room, height: room.height - high - 30 }, sheet));
  return { rows, copy: copyPieces(words, { x: margin, y: top + rows.height + 30, width: room.width }, sheet).pieces };
}

function wordsBeside(shapes: readonly number[], words: PageWords, sheet: Sheet): Arrangement | null {
  const { margin, top, bottom, width } = sheet;
  const room = { width: width - 2 * margin, height: bottom - top };
  const least = sheet.unit * 0.2;
  const rows = arrangeRows(shapes, spaceFor({ ...room, width: room.width - least - 48 }, sheet));
  const left = Math.min(room.width - rows.width - 48, sheet.unit * 0.4);
  const copy = copyPieces(words, { x: margin + rows.width + 48, y: top, width: left }, sheet);
  return copy.height > room.height ? null : { rows, copy: copy.pieces };
}

/** A page's words: the title beside the text or, in a narrow column, above it. */
function copyPieces({ title, body }: PageWords, { x, y, width }: Omit<Box, 'height'>, sheet: Sheet) {
  const { unit, style } = sheet;
  const isNarrow = width < unit * 0.45;
  const bar = { x, y, width: 38, height: 3, fill: style.accent };
  const heading = setText(
    title,
    { size: sheet.width * 0.023, isSerif: true, color: style.ink, leading: 1.3 },
    { x, y: y + 22, width: isNarrow ? width : width * 0.3, most: 2, least: 0.7 },
  );
  const text = setText(
    body,
    { size: unit * 0.0105, color: style.ink, leading: 1.75 },
    isNarrow
      ? { x, y: heading.y + heading.height + 26, width, most: 60, isJustified: true }
      : { x: x + width * 0.34, y, width: width * 0.66, most: 60, isJustified: true },
  );
  return { pieces: [bar, heading, text], height: Math.max(heading.y + heading.height, text.y + text.height) - y };
}
