import type { Box } from '../../../canvas/stage/view/box';
import type { Point } from '../../../canvas/stage/view/view';
import { captionsOf } from '../config/items';
import type { Book } from '../plan/book';
import type { BookPicture } from '../plan/book-picture';
import { layoutPageCopy, type PageWords } from '../plan/page-copy';
import type { MediaPage } from '../plan/page-plan';
import { arrangePage } from './arranging';
import { shapeOf } from './loading';
import type { PagePiece, PageText } from './piece';
import type { Sheet } from './sheet';
import { isCut, setText, setTitle, topOnLine } from './type';

/** The radius of a disc on a picture. */
const MARK = 0.0034;

/** The size of captions, and how far their lines are apart. */
const CAPTION = 0.0092;
const CAPTION_LEADING = 1.4;

/** Of a picture that cannot be read. */
const USUAL_SHAPE = 1.5;

/** Where more of a page stays free, as with one panorama on upright paper, a part of that is left above the pictures. */
const MOST_FREE = 0.3;
const ABOVE = 0.38;

/** Columns of words are tried in such steps. */
const STEP = 16;

/** Pictures, each whole and with its caption, and the page's words with them. */
export async function mediaPieces(page: MediaPage, book: Book, sheet: Sheet): Promise<PagePiece[]> {
  const pictures = page.items.map(
    (item): BookPicture => book.pictures.get(item) ?? { src: item.src, name: item.label },
  );
  const shapes = await Promise.all(pictures.map((picture) => shapeOf(picture, book.projectPath)));
  const words = layoutPageCopy(book.layout, page);
  const all = captionsOf(book.layout.items);
  const captions = page.items.map((item) => all.get(item) ?? '');
  const known = shapes.map((shape = USUAL_SHAPE) => shape);
  const arranged = arrangement(known, words, sheet, captions.some(Boolean) ? 1 : 0);
  const isLong = arranged.boxes.some((box, place) => captionUnder(box, captions[place], sheet).lines.length > 1);
  const { boxes, copy } = isLong ? arrangement(known, words, sheet, 2) : arranged;
  return [
    ...boxes.flatMap((box, place) => {
      const picture = pictures[place];
      return picture ? [...pictureIn(box, picture, sheet), captionUnder(box, captions[place], sheet)] : [];
    }),
    ...copy,
  ];
}

function pictureIn(box: Box, picture: BookPicture, { unit, style }: Sheet): PagePiece[] {
  return [
    { ...box, picture, fit: 'contain', ground: style.panel },
    ...(picture.marks ?? []).flatMap((mark) => markAt(mark, box, unit * MARK)),
  ];
}

function captionUnder({ x, y, width, height }: Box, caption = '', { unit, style }: Sheet): PageText {
  const type = { size: unit * CAPTION, weight: 500, color: style.ink, leading: CAPTION_LEADING } as const;
  return setText(caption, type, { x, y: y + height + type.size * 0.6, width, most: 2 });
}

/** A plain disc, to be seen on light and on dark: the picture is what counts. */
function markAt(mark: Point, { x, y, width, height }: Box, radius: number): PagePiece[] {
  const disc = (size: number, fill: string) => ({
    x: x + mark.x * width - size,
    y: y + mark.y * height - size,
    width: 2 * size,
    height: 2 * size,
    radius: size,
    fill,
  });
  return [disc(radius * 1.5, 'rgba(24, 22, 20, 0.28)'), disc(radius, '#ffffff')];
}

/** Where the pictures of a page stand, with captions of so many lines, and its words. */
function arrangement(
  shapes: readonly number[],
  words: PageWords,
  sheet: Sheet,
  captionLines: number,
): { boxes: Box[]; copy: PagePiece[] } {
  const { margin, top, bottom, width, unit } = sheet;
  const heights = new Map<number, number>();
  const heightIn = (wide: number) => {
    const room = { x: 0, y: 0, width: wide, height: Number.POSITIVE_INFINITY };
    const height = heights.get(wide) ?? copyPieces(words, room, sheet).height;
    heights.set(wide, height);
    return height;
  };
  const arranged = arrangePage(shapes, {
    width: width - 2 * margin,
    height: bottom - top,
    gap: width * 0.01,
    strip: unit * (0.02 + (captionLines - 1) * CAPTION * CAPTION_LEADING),
    column: unit * 0.17,
    // Asked for thousands of ways: a little narrower, the words are hardly any higher. A title can be larger in more room.
    wordsIn(wide) {
      const narrower = Math.floor(wide / STEP) * STEP;
      return Math.max(heightIn(narrower), heightIn(narrower + STEP));
    },
  });
  const end = Math.max(
    arranged.words.y + copyPieces(words, arranged.words, sheet).height,
    ...arranged.boxes.map((box) => box.y + box.height),
  );
  const free = 1 - end / (bottom - top);
  const down = free > MOST_FREE ? free * ABOVE * (bottom - top) : 0;
  const onPage = (box: Box): Box => ({ ...box, x: box.x + margin, y: box.y + top + down });
  return { boxes: arranged.boxes.map(onPage), copy: copyPieces(words, onPage(arranged.words), sheet).pieces };
}

/** A title has two lines, or as many more as it takes. */
const MORE_LINES = [3, 4, 9];

/** A page's words: the title beside the text or, in a narrow column, above it. */
function copyPieces({ title, body }: PageWords, { x, y, width, height: room }: Box, sheet: Sheet) {
  const { unit, style } = sheet;
  const isNarrow = width < unit * 0.45;
  const bar = { x, y, width: 38, height: 3, fill: style.accent };
  const heading = wholeTitle(title, { x, y: y + 22, width: isNarrow ? width : width * 0.3 }, sheet);
  const type = { size: unit * 0.0105, color: style.ink, leading: 1.75 };
  const line = heading.lines[0]?.y ?? y;
  const place = isNarrow
    ? { x, y: heading.y + heading.height + 26, width }
    : { x: x + width * 0.34, y: topOnLine(line, type.size), width: width * 0.66 };
  // Below the last line, nothing has to be free.
  const most = Math.max(2, Math.floor((y + room - place.y - type.size) / (type.size * type.leading)) + 1);
  const text = setText(body, type, { ...place, most, least: 0.86, isJustified: true });
  return { pieces: [bar, heading, text], height: Math.max(heading.y + heading.height, text.y + text.height) - y };
}

function wholeTitle(title: string, place: { x: number; y: number; width: number }, { width, style }: Sheet): PageText {
  const type = { size: width * 0.023, isSerif: true, color: style.ink, leading: 1.3 };
  const inLines = (most: number) => setTitle(title, type, { ...place, most, least: 0.7 });
  let set = inLines(2);
  for (const most of MORE_LINES) if (isCut(set)) set = inLines(most);
  return set;
}
