import type { Size } from '../../../canvas/stage/media/pictures';
import type { Box } from '../../../canvas/stage/view/box';
import type { Point } from '../../../canvas/stage/view/view';
import { clamp } from '../../../contract/numbers';
import { captionOf } from '../config/items';
import type { Book, BookPicture } from '../plan/book';
import { layoutPageCopy, type PageWords } from '../plan/page-copy';
import type { MediaPage } from '../plan/page-plan';
import { type Arranged, arrangePictures } from './arranging';
import { shapeOf } from './loading';
import type { PagePiece } from './pieces';
import type { Sheet } from './sheet';
import { setText, setTitle } from './type';

/** The radius of a disc on a picture. */
const MARK = 0.0034;

/** Of a picture that cannot be read. */
const USUAL_SHAPE = 1.5;

/** Pictures, each whole and with its caption, and the page's words below or beside them: where they leave more room. */
export async function mediaPieces(page: MediaPage, book: Book, sheet: Sheet): Promise<PagePiece[]> {
  const pictures = page.items.map(
    (item): BookPicture => book.pictures.get(item) ?? { src: item.src, name: item.label },
  );
  const shapes = await Promise.all(pictures.map((picture) => shapeOf(picture, book.projectPath)));
  const words = layoutPageCopy(book.layout, page);
  const { boxes, copy } = arrangement(
    shapes.map((shape = USUAL_SHAPE) => shape),
    words,
    sheet,
  );
  return [
    ...boxes.flatMap((box, place) => {
      const [picture, item] = [pictures[place], page.items[place]];
      return picture && item ? pictureWithCaption(picture, captionOf(item), box, sheet) : [];
    }),
    ...copy,
  ];
}

function pictureWithCaption(picture: BookPicture, caption: string, box: Box, { unit, style }: Sheet): PagePiece[] {
  const type = { size: unit * 0.0092, weight: 500, color: style.ink } as const;
  return [
    { ...box, picture, fit: 'contain', ground: style.panel },
    ...(picture.marks ?? []).flatMap((mark) => markAt(mark, box, unit * MARK)),
    setText(caption, type, { x: box.x, y: box.y + box.height + type.size * 0.6, width: box.width }),
  ];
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

interface Arrangement {
  boxes: Box[];
  copy: PagePiece[];
  worth: number;
}

/** Between pictures and words. */
const BESIDE = 56;
const BELOW = 34;
/** The words below pictures take no more than this part of the page. */
const MOST_WORDS = 0.45;
/** Pictures that leave more than this part of the page free stand in the middle of it. */
const MOST_FREE = 0.3;
/** How much closer everything stands where the pictures end at the margins then. */
const SQUEEZE = 22;

/** The words stand where they leave more to the pictures. */
function arrangement(shapes: readonly number[], words: PageWords, sheet: Sheet): Arrangement {
  const [below, beside] = [wordsBelow(shapes, words, sheet), wordsBeside(shapes, words, sheet)];
  return beside.worth > below.worth ? beside : below;
}

function spaceFor({ width, height }: Size, { unit, width: page }: Sheet) {
  return { width, height, gap: page * 0.01, strip: unit * 0.02 };
}

function wordsBelow(shapes: readonly number[], words: PageWords, sheet: Sheet): Arrangement {
  const { margin, top, bottom, width } = sheet;
  const room = { width: width - 2 * margin, height: bottom - top };
  const copyRoom = room.height * MOST_WORDS;
  const below = (wide: number, gap = BELOW) => {
    const { height } = copyPieces(words, { x: 0, y: 0, width: wide, height: copyRoom }, sheet);
    const space = spaceFor({ ...room, height: room.height - height - gap }, sheet);
    const arranged = arrangePictures(shapes, { ...space, isAlone: true });
    return { ...arranged, wide, gap: clamp(room.height - height - arranged.height, BELOW - SQUEEZE / 2, BELOW) };
  };
  const closer = below(room.width, BELOW - SQUEEZE);
  let arranged = closer.width > room.width - 1 ? closer : below(room.width);
  // Where the pictures are narrower, so are the words, and leave them less room.
  for (let round = 0; round < 4 && Math.abs(arranged.width - arranged.wide) > 1; round++) {
    arranged = below(Math.max(arranged.width, room.width * 0.6));
  }
  const { wide, gap } = arranged;
  const place = { x: (width - wide) / 2, y: top + arranged.height + gap, width: wide, height: copyRoom };
  // Words end where the page does, whatever the pictures leave.
  const y = Math.max(place.y, bottom - copyPieces(words, place, sheet).height);
  const free = y - place.y;
  const above = free > room.height * MOST_FREE ? free / 2 : 0;
  return {
    boxes: movedTo((width - arranged.width) / 2, top + above, arranged),
    copy: copyPieces(words, { ...place, y }, sheet).pieces,
    worth: arranged.worth,
  };
}

/** The words begin where the head does, and the pictures end there. */
function wordsBeside(shapes: readonly number[], words: PageWords, sheet: Sheet): Arrangement {
  const { margin, top, bottom, width, unit } = sheet;
  const room = { width: width - 2 * margin, height: bottom - top };
  const arranged = arrangePictures(shapes, spaceFor({ ...room, width: room.width - unit * 0.2 - BESIDE }, sheet));
  const copyWidth = Math.min(room.width - arranged.width - BESIDE, unit * 0.32);
  const copy = copyPieces(words, { x: margin, y: top, width: copyWidth, height: room.height }, sheet);
  return { boxes: movedTo(width - margin - arranged.width, top, arranged), copy: copy.pieces, worth: arranged.worth };
}

function movedTo(x: number, y: number, { boxes }: Arranged): Box[] {
  return boxes.map((box) => ({ ...box, x: box.x + x, y: box.y + y }));
}

/** A page's words: the title beside the text or, in a narrow column, above it. Only what is too long for any page is cut. */
function copyPieces({ title, body }: PageWords, { x, y, width, height: room }: Box, sheet: Sheet) {
  const { unit, style } = sheet;
  const isNarrow = width < unit * 0.45;
  const bar = { x, y, width: 38, height: 3, fill: style.accent };
  const heading = setTitle(
    title,
    { size: sheet.width * 0.023, isSerif: true, color: style.ink, leading: 1.3 },
    { x, y: y + 22, width: isNarrow ? width : width * 0.3, most: 2, least: 0.7 },
  );
  const place = isNarrow
    ? { x, y: heading.y + heading.height + 26, width }
    : { x: x + width * 0.34, y, width: width * 0.66 };
  const type = { size: unit * 0.0105, color: style.ink, leading: 1.75 };
  const most = Math.max(2, Math.floor((y + room - place.y) / (type.size * type.leading)));
  const text = setText(body, type, { ...place, most, least: 0.86, isJustified: true });
  return { pieces: [bar, heading, text], height: Math.max(heading.y + heading.height, text.y + text.height) - y };
}
