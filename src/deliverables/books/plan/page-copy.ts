import { captionOf } from '../config/items';
import type { LayoutConfig, LayoutItem, LayoutPageCopy } from '../config/layout-config';
import { type LayoutPage, layoutMediaPages, type MediaPage } from './page-plan';

/** The words of a page: a title of a few characters, and a paragraph. */
export interface PageWords {
  title: string;
  body: string;
}

/** So many pictures are called by their names. */
const MOST_NAMES = 3;

/** Results are called by their cameras: the designer's, and none of the client's words. */
const BY_CAMERA = /机位 \d+$/;

/** Drawings show no materials, and no light. */
const DRAWING = /平面|户型|布置图|立面|剖面|图纸|彩平|轴测/;

/**
 * What a page says as long as nobody has written anything for it. It holds for all of its pictures: these can be of one angle,
 * or of no room, such as a plan.
 */
export function defaultLayoutPageCopy({ items }: Pick<MediaPage, 'items'>): PageWords {
  const rooms = sharedRooms(items);
  const names = items.map(captionOf).map((name) => (BY_CAMERA.test(name) ? '' : name));
  const called = items.map(({ room }, place) => room.trim() || names[place]);
  const parts = distinct(called);
  const isCalled = called.every(Boolean) && (rooms.length > 0 || parts.length <= MOST_NAMES);
  const title = isCalled ? parts.join(' / ') : '空间叙事';
  const hasDrawing = items.some(({ label, room }) => DRAWING.test(label) || DRAWING.test(room));
  const end = `空间关系${hasDrawing ? '与整体布局' : '、材质触感与光影层次'}，延续方案的整体气质。`;
  if (items.length === 1) return { title, body: rooms[0] ? `${rooms[0]}的${end}` : end };
  // Files are often called like the room that they show: that says nothing of the single ones.
  const areNamed = names.every((name) => name && !rooms.includes(name));
  const told = distinct(names);
  const more = told.length > MOST_NAMES ? '等' : '';
  const shown = areNamed ? told.slice(0, MOST_NAMES).join('、') + more : ` ${items.length} 张画面`;
  return { title, body: `${rooms.join('、') || '设计'}通过${shown}呈现${end}` };
}

/** The rooms that pictures are in; none where one of them is in no room: what is said of the others would be wrong for it. */
export function sharedRooms(items: MediaPage['items']): string[] {
  const rooms = items.map(({ room }) => room.trim());
  return rooms.every(Boolean) ? distinct(rooms) : [];
}

/** What a page of pictures says. */
export function layoutPageCopy(layout: Pick<LayoutConfig, 'pageCopy'>, page: MediaPage): PageWords {
  const { title = '', body = '' } = writtenFor(layout, page) ?? {};
  const usual = defaultLayoutPageCopy(page);
  return { title: title.trim() || usual.title, body: body.trim() || usual.body };
}

/** Whether a book with pictures has all its words: the concept, and those of each page. */
export function isWritten(layout: LayoutConfig): boolean {
  const pages = layoutMediaPages(layout);
  return pages.length > 0 && layout.concept.trim() !== '' && pages.every((page) => hasPageCopy(layout, page));
}

/** Whether somebody has written the words of a page. */
export function hasPageCopy(layout: Pick<LayoutConfig, 'pageCopy'>, page: MediaPage): boolean {
  return !!writtenFor(layout, page);
}

/** Writes the words of a page of pictures; other pages have none. What it says anyway is nobody's: it goes on as the pictures do. */
export function setLayoutPageCopy(
  layout: Pick<LayoutConfig, 'pageCopy'>,
  page: LayoutPage,
  { title, body }: PageWords,
) {
  if (page.kind !== 'media') return;
  const start = writtenFor(layout, page)?.start ?? page.start;
  const usual = defaultLayoutPageCopy(page);
  const own = (words: string, otherwise: string) => (words.trim() === otherwise ? '' : words.trim());
  const written = { start, title: own(title, usual.title), body: own(body, usual.body) };
  layout.pageCopy = inOrder([...layout.pageCopy.filter((copy) => copy.start !== start), written]);
}

/**
 * The book with these pictures in place of its own. What was written for a page goes where most of its pictures go, unless
 * more of another page's go there. Words that find no page stay with their picture, for when it is back.
 */
export function withItems<Book extends LayoutConfig>(book: Book, items: LayoutItem[]): Book {
  const places = new Map(items.map((item, place) => [keyOf(item), place]));
  const next = layoutMediaPages({ ...book, items });
  const pages = layoutMediaPages(book);
  const copies = inOrder(book.pageCopy).map((copy) => {
    const page = pages.find((page) => isOn(page, copy));
    const isSeen = !!page && writtenFor(book, page) === copy;
    const pictures = [...book.items.slice(copy.start, copy.start + 1), ...(isSeen ? page.items : [])];
    return { copy, isSeen, left: [...new Set(pictures.flatMap((item) => places.get(keyOf(item)) ?? []))] };
  });
  const wishes = copies.flatMap(({ copy, isSeen, left }) =>
    (isSeen ? next : []).flatMap((page) => {
      const own = left.filter((place) => isOn(page, { start: place }));
      const [start] = own;
      return start === undefined ? [] : { copy, page, start, own: own.length, others: page.items.length - own.length };
    }),
  );
  const starts = new Map<LayoutPageCopy, number>();
  const taken = new Set<MediaPage>();
  for (const { copy, page, start } of wishes.toSorted((one, two) => two.own - one.own || one.others - two.others)) {
    if (starts.has(copy) || taken.has(page)) continue;
    starts.set(copy, start);
    taken.add(page);
  }
  const pageCopy = copies.flatMap(({ copy, left }): LayoutPageCopy[] => {
    const start = starts.get(copy) ?? left[0];
    return start === undefined ? [] : [{ ...copy, start }];
  });
  return { ...book, items, pageCopy: inOrder(pageCopy) };
}

/** The words of a book that is `shown` with other pictures, or in another order: those of each page at its own picture. */
export function wordsAmongAll({ items }: LayoutConfig, shown: LayoutConfig): LayoutPageCopy[] {
  if (shown.items === items) return shown.pageCopy;
  const places = new Map(items.map((item, place) => [keyOf(item), place]));
  const copies = shown.pageCopy.flatMap((copy) => {
    const item = shown.items[copy.start];
    const start = item && places.get(keyOf(item));
    return start === undefined ? [] : { ...copy, start };
  });
  return inOrder(copies);
}

/** What was written for one of the page's pictures, the first such. */
function writtenFor({ pageCopy }: Pick<LayoutConfig, 'pageCopy'>, page: MediaPage): LayoutPageCopy | undefined {
  return inOrder(pageCopy).find((copy) => isOn(page, copy) && !!(copy.title.trim() || copy.body.trim()));
}

function isOn({ start, items }: MediaPage, copy: Pick<LayoutPageCopy, 'start'>): boolean {
  return copy.start >= start && copy.start < start + items.length;
}

export function inOrder(copies: readonly LayoutPageCopy[]): LayoutPageCopy[] {
  return copies.toSorted((one, other) => one.start - other.start);
}

/** The same text for the same picture of a book. */
export function keyOf({ sourceNodeId, src }: Pick<LayoutItem, 'sourceNodeId' | 'src'>): string {
  return sourceNodeId ? `node ${sourceNodeId}` : src;
}

function distinct(texts: readonly (string | undefined)[]): string[] {
  return [...new Set(texts.map((text = '') => text.trim()).filter(Boolean))];
}
