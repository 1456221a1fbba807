import { captionOf } from '../config/items';
import type { LayoutConfig, LayoutItem, LayoutPageCopy } from '../config/layout-config';
import { type LayoutPage, layoutGridSpec, layoutMediaPages, type MediaPage } from './page-plan';

/** The words of a page: a title of a few characters, and a paragraph. */
export interface PageWords {
  title: string;
  body: string;
}

/** So many pictures are called by their names. */
const MOST_NAMES = 3;

/** Results are called by their cameras: the designer's, and none of the client's words. */
const BY_CAMERA = /机位 \d+$/;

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
  if (rooms.length === 0) return { title, body: '呈现方案的整体气质。' };
  const end = '空间关系、材质触感与光影层次，延续方案的整体气质。';
  if (items.length === 1) return { title, body: `${rooms[0]}的${end}` };
  // Files are often called like the room that they show: that says nothing of the single ones.
  const areNamed = names.every((name) => name && !rooms.includes(name));
  const told = distinct(names);
  const more = told.length > MOST_NAMES ? '等' : '';
  const shown = areNamed ? told.slice(0, MOST_NAMES).join('、') + more : ` ${items.length} 张画面`;
  return { title, body: `${rooms.join('、')}通过${shown}呈现${end}` };
}

/** The rooms that pictures are in; none where one of them is in no room: what is said of the others would be wrong for it. */
export function sharedRooms(items: MediaPage['items']): string[] {
  const rooms = items.map(({ room }) => room.trim());
  return rooms.every(Boolean) ? distinct(rooms) : [];
}

/** What a page of pictures says. */
export function layoutPageCopy(layout: LayoutConfig, page: MediaPage): PageWords {
  const { title = '', body = '' } = wordsOnPages(layout).get(page.start) ?? {};
  const usual = defaultLayoutPageCopy(page);
  return { title: title.trim() || usual.title, body: body.trim() || usual.body };
}

/** Whether a book with pictures has all its words: the concept, and those of each page. */
export function isWritten(layout: LayoutConfig): boolean {
  const pages = layoutMediaPages(layout);
  return pages.length > 0 && layout.concept.trim() !== '' && pages.every((page) => hasPageCopy(layout, page));
}

/** Whether somebody has written the words of a page. */
export function hasPageCopy(layout: LayoutConfig, page: MediaPage): boolean {
  const copy = wordsOnPages(layout).get(page.start);
  return !!copy && saysSomething(copy);
}

/** Writes the words of a page of pictures; other pages have none. What it says anyway is nobody's: it goes on as the pictures do. */
export function setLayoutPageCopy(layout: LayoutConfig, page: LayoutPage, { title, body }: PageWords) {
  if (page.kind !== 'media') return;
  const usual = defaultLayoutPageCopy(page);
  const own = (words: string, otherwise: string) => (words.trim() === otherwise ? '' : words.trim());
  const words = { title: own(title, usual.title), body: own(body, usual.body) };
  const copies = copiesOf(layout);
  const copy = wordsOnPages(layout, copies).get(page.start);
  const keys = page.items.map(keyOf);
  if (!copy || !saysSomething(copy)) layout.pageCopy = withCopyFor(layout, keys, words);
  else {
    // Who goes on with a text has its page before him, but does not take the pictures of other texts for it.
    const others = new Set(copies.flatMap((each) => (each === copy ? [] : each.pictures)));
    const pictures = [...new Set([...copy.pictures, ...keys.filter((key) => !others.has(key))])];
    layout.pageCopy = placed(
      copies.map((each) => (each === copy ? { ...copy, ...words, pictures } : each)),
      layout.items,
    );
  }
}

/** The words of a book with a new text for these pictures, which no earlier one keeps. */
export function withCopyFor(layout: LayoutConfig, pictures: readonly string[], words: PageWords): LayoutPageCopy[] {
  const others = copiesOf(layout).map((copy) => {
    const left = copy.pictures.filter((key) => !pictures.includes(key));
    return left.length < copy.pictures.length ? { ...copy, pictures: left, shown: [] } : copy;
  });
  return placed([...others, { ...words, start: 0, pictures: [...pictures] }], layout.items);
}

/** The book with these pictures in place of its own. Its words go with theirs. */
export function withItems<Book extends LayoutConfig>(book: Book, items: LayoutItem[]): Book {
  const stay = new Set(items.map(keyOf));
  const copies = copiesOf(book).map((copy) => {
    const leaving = book.items.filter((item) => copy.pictures.includes(keyOf(item)) && !stay.has(keyOf(item)));
    const told = leaving.flatMap((item) => [keyOf(item), item.photograph, item.room]);
    const shown = distinct([...(copy.shown ?? []), ...told]);
    // None at all is what has given way to other words: that is not passed on.
    return shown.length > 0 && copy.shown?.length !== 0 ? { ...copy, shown } : copy;
  });
  const known = new Set(copies.flatMap(({ pictures }) => pictures));
  // Pages that nobody has written for do not come under the words of others: they have none, and keep that.
  const told = wordsOnPages(book, copies);
  const silent = copies.some(saysSomething) ? layoutMediaPages(book).filter(({ start }) => !told.has(start)) : [];
  const none = silent.flatMap((page) => {
    const pictures = page.items.map(keyOf).filter((key) => !known.has(key));
    return pictures.length > 0 ? [{ start: 0, title: '', body: '', pictures }] : [];
  });
  return { ...book, items, pageCopy: placed([...copies, ...none], items) };
}

/** The book with each text at the pictures for which it was written. Earlier versions have noted only a place. */
export function withKnownWords<Book extends LayoutConfig>(book: Book): Book {
  return { ...book, pageCopy: placed(copiesOf(book), book.items) };
}

/** The words of a book that is `shown` with other pictures, or in another order, and those of the pictures that it lacks there. */
export function wordsAmongAll(book: LayoutConfig, shown: LayoutConfig): LayoutPageCopy[] {
  const copies = copiesOf(shown);
  const keys = new Set([...shown.items.map(keyOf), ...copies.flatMap(({ pictures }) => pictures)]);
  const hidden = copiesOf(book).filter(({ pictures }) => !pictures.some((key) => keys.has(key)));
  return placed([...copies, ...hidden], book.items);
}

/** Words, and all the pictures for which they were written. */
type KnownCopy = LayoutPageCopy & { pictures: string[] };

/**
 * Earlier versions have noted a place. What begins a page is for all of it; any other was written before the pages were
 * parted anew, and is for its own picture.
 */
function copiesOf(layout: LayoutConfig): KnownCopy[] {
  const { capacity } = layoutGridSpec(layout);
  return inOrder(layout.pageCopy).flatMap((copy) => {
    const { start, pictures } = copy;
    if (!pictures && !saysSomething(copy)) return [];
    const end = start + (start % capacity === 0 ? capacity : 1);
    return { ...copy, pictures: pictures ?? layout.items.slice(start, end).map(keyOf) };
  });
}

/** In the order of the pictures. Words of which no picture is left stay, for when one is back. */
function placed(copies: readonly KnownCopy[], items: readonly LayoutItem[]): LayoutPageCopy[] {
  const places = new Map(items.map((item, place) => [keyOf(item), place]));
  const owned = passedOn(copies, items).filter(({ pictures }) => pictures.length > 0);
  return inOrder(
    owned.map((copy) => {
      const [start = -1] = copy.pictures.flatMap((key) => places.get(key) ?? []).toSorted((one, other) => one - other);
      return { ...copy, start };
    }),
  );
}

/**
 * Whoever renders a room again keeps its words: where pictures have gone, others of the same photographs come under them, and
 * where none is left, others of the same rooms; each unless somebody has written for it.
 */
function passedOn(copies: readonly KnownCopy[], items: readonly LayoutItem[]): readonly KnownCopy[] {
  const there = new Set(items.map(keyOf));
  const taken = new Set(copies.filter(saysSomething).flatMap(({ pictures }) => pictures));
  let next = copies;
  for (const by of ['photograph', 'room'] as const) {
    next = next.map((copy) => {
      const { pictures, shown = [] } = copy;
      if (!saysSomething(copy) || (by === 'room' && pictures.some((key) => there.has(key)))) return copy;
      const heirs = items.filter((item) => !taken.has(keyOf(item)) && shown.includes(item[by] ?? ''));
      const keys = heirs.slice(0, pictures.length).map(keyOf);
      for (const key of keys) taken.add(key);
      return { ...copy, pictures: [...pictures, ...keys] };
    });
  }
  return next.map((copy) =>
    saysSomething(copy) ? copy : { ...copy, pictures: copy.pictures.filter((key) => !taken.has(key)) },
  );
}

/**
 * The words of each page, by the place where it starts: those that were written for more of its pictures than any others. Where
 * their pictures have come apart, words stand on one page alone: where most of them are, with the fewest others.
 */
function wordsOnPages(layout: LayoutConfig, copies = copiesOf(layout)): Map<number, KnownCopy> {
  const owners = new Map<string, KnownCopy[]>();
  for (const copy of copies) for (const key of copy.pictures) owners.set(key, [...(owners.get(key) ?? []), copy]);
  const claims = layoutMediaPages(layout).flatMap(({ items, start }) => {
    const counts = new Map<KnownCopy, number>();
    for (const copy of items.flatMap((item) => owners.get(keyOf(item)) ?? [])) {
      counts.set(copy, (counts.get(copy) ?? 0) + 1);
    }
    const own = Math.max(...counts.values());
    return [...counts].flatMap(([copy, count]) => (count === own ? { copy, start, own, all: items.length } : []));
  });
  const inTurn = claims.toSorted(
    (one, other) =>
      other.own - one.own || one.all - other.all || Number(saysSomething(other.copy)) - Number(saysSomething(one.copy)),
  );
  const found = new Map<number, KnownCopy>();
  const taken = new Set<KnownCopy>();
  for (const { copy, start } of inTurn) {
    if (taken.has(copy) || found.has(start)) continue;
    taken.add(copy);
    found.set(start, copy);
  }
  return found;
}

function saysSomething({ title, body }: PageWords): boolean {
  return !!(title.trim() || body.trim());
}

function inOrder<Copy extends LayoutPageCopy>(copies: readonly Copy[]): Copy[] {
  return copies.toSorted((one, other) => one.start - other.start);
}

/** The same text for the same picture of a book. */
export function keyOf({ sourceNodeId, src }: Pick<LayoutItem, 'sourceNodeId' | 'src'>): string {
  return sourceNodeId || src;
}

function distinct(texts: readonly (string | undefined)[]): string[] {
  return [...new Set(texts.map((text = '') => text.trim()).filter(Boolean))];
}
