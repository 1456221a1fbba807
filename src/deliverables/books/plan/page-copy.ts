import { grouped } from '../../../contract/grouped';
import { captionOf } from '../config/items';
import type { GonePicture, LayoutConfig, LayoutItem, LayoutPageCopy } from '../config/layout-config';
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
  const now = presentKeys(layout);
  // Who goes on with a text has the whole page before him.
  const next = copy
    ? { ...copy, ...words, pictures: distinct([...copy.pictures.map((key) => now(key) ?? key), ...keys]) }
    : newCopy(layout, keys, words);
  const others = copies.filter((each) => each !== copy);
  layout.pageCopy = placed(saysSomething(next) ? [next, ...others] : others, layout);
}

/** The words of a book with a new text for these pictures, in place of the one that stands on their page. */
export function withCopyFor(layout: LayoutConfig, pictures: readonly string[], words: PageWords): LayoutPageCopy[] {
  const copies = copiesOf(layout);
  const now = presentKeys(layout);
  const keys = new Set(pictures.flatMap((key) => now(key) ?? []));
  const count = ({ items }: MediaPage) => items.filter((item) => keys.has(keyOf(item))).length;
  const [page] = layoutMediaPages(layout).toSorted((one, other) => count(other) - count(one));
  const earlier = page && wordsOnPages(layout, copies).get(page.start);
  const isReplaced = (copy: KnownCopy) => copy === earlier && copy.pictures.some((key) => keys.has(now(key) ?? ''));
  return placed([newCopy(layout, pictures, words), ...copies.filter((copy) => !isReplaced(copy))], layout);
}

function newCopy({ items }: LayoutConfig, pictures: readonly string[], words: PageWords): KnownCopy {
  const beside = items.map(keyOf).filter((key) => !pictures.includes(key));
  return { ...words, id: pictures.join(' '), start: 0, pictures: [...pictures], beside };
}

/** The book with these pictures in place of its own. Its words go with theirs. */
export function withItems<Book extends LayoutConfig>(book: Book, items: LayoutItem[]): Book {
  // Until it is changed, a book of an earlier version shows what it has shown there.
  const pageCopy = copiesOf(book).map((copy) => ({ ...copy, beside: copy.beside ?? [] }));
  return seenWith({ ...book, pageCopy }, items);
}

/** The same for a book that is only looked at. */
export function seenWith<Book extends LayoutConfig>(book: Book, items: LayoutItem[]): Book {
  const copies = copiesOf(book);
  const told = wordsOnPages(book, copies);
  const silent = layoutMediaPages(book).flatMap((page) => (told.has(page.start) ? [] : page.items.map(keyOf)));
  const next = {
    ...book,
    items,
    silent: distinct([...(book.silent ?? []), ...silent]),
    gone: goneFrom(book, copies, items),
  };
  return { ...next, pageCopy: placed(copies, next) };
}

/** The book with each text at the pictures for which it was written. Earlier versions have noted only a place. */
export function withKnownWords<Book extends LayoutConfig>(book: Book): Book {
  return { ...book, pageCopy: placed(copiesOf(book), book) };
}

/** The words of a book that is `shown` with other pictures, or in another order. */
export function wordsAmongAll(book: LayoutConfig, shown: LayoutConfig): LayoutPageCopy[] {
  return placed(copiesOf(shown), book);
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
    const { start } = copy;
    if (!copy.pictures && !saysSomething(copy)) return [];
    const end = start + (start % capacity === 0 ? capacity : 1);
    const pictures = copy.pictures ?? layout.items.slice(start, end).map(keyOf);
    return pictures.length > 0 ? { ...copy, id: copy.id ?? pictures.join(' '), pictures } : [];
  });
}

/** In the order of the pictures. Words of which no picture is left stay, for when one is back. */
function placed(copies: readonly KnownCopy[], book: LayoutConfig): LayoutPageCopy[] {
  const places = new Map(book.items.map((item, place) => [keyOf(item), place]));
  const now = presentKeys(book);
  return inOrder(
    copies.map((copy) => {
      const [start = -1] = copy.pictures.flatMap((key) => places.get(now(key) ?? '') ?? []).toSorted((a, b) => a - b);
      return { ...copy, start };
    }),
  );
}

/**
 * Whoever renders a room again keeps its words: where a picture has gone, one comes under them that is new to the book, unless
 * somebody has written for it.
 */
function goneFrom(book: LayoutConfig, copies: readonly KnownCopy[], items: readonly LayoutItem[]): GonePicture[] {
  const there = new Set(items.map(keyOf));
  const texts = copies.filter(saysSomething);
  // Earlier versions have noted with each text what had gone of its pictures, each before its photograph.
  const noted: GonePicture[] = texts.flatMap(({ pictures, shown = [] }) =>
    pictures.flatMap((id) => (shown.includes(id) ? { id, photograph: shown[shown.indexOf(id) + 1] } : [])),
  );
  const left = book.items.map((item): GonePicture => {
    const { photograph, made, room } = item;
    return { id: keyOf(item), photograph, made, room };
  });
  const known = new Map([...noted, ...(book.gone ?? []), ...left].map((each) => [each.id, each]));
  const gone = [...known.values()].filter(({ id }) => !there.has(id));
  const taken = new Set([...texts.flatMap(({ pictures }) => pictures), ...gone.map(({ next }) => next)]);
  return gone.map((each) => {
    if (each.next && there.has(each.next)) return each;
    const own = texts.filter(({ pictures }) => pictures.includes(each.id));
    const isNew = (key: string) => !taken.has(key) && own.some(({ beside }) => !beside?.includes(key));
    const heir = items.find((item) => showsAgain(item, each) && isNew(keyOf(item)));
    const next = heir && keyOf(heir);
    taken.add(next);
    return { ...each, next };
  });
}

/** Whether a picture shows what one showed that has gone: by its photograph or, where it had none, by its room. */
function showsAgain(picture: LayoutItem, { id, photograph, made, room = '' }: GonePicture): boolean {
  // What is said of a photograph, or of a plan, is not said of its renderings.
  if (picture.photograph === id) return !!made || !picture.made;
  if (photograph && photograph !== id) return picture.photograph === photograph && keyOf(picture) !== photograph;
  return (made || !photograph) && picture.made !== false && room.trim() !== '' && picture.room.trim() === room.trim();
}

/** Answers which picture of a book now stands where this one has stood; undefined where none does. */
function presentKeys({ items, gone = [] }: LayoutConfig): (key: string) => string | undefined {
  const there = new Set(items.map(keyOf));
  const heirs = new Map(gone.map(({ id, next }) => [id, next]));
  return (key) => [key, heirs.get(key)].find((each) => each && there.has(each));
}

/**
 * The words of each page, by the place where it starts: those that were written for more of its pictures than any others. Where
 * their pictures have come apart, words stand on one page alone: where most of them are, with the fewest others. As long as all
 * of them are there, they have a page, unless other words stand on each.
 */
function wordsOnPages(layout: LayoutConfig, copies = copiesOf(layout)): Map<number, KnownCopy> {
  const now = presentKeys(layout);
  const texts = copies.filter(saysSomething).map((copy) => {
    const isWhole = !!copy.beside && copy.pictures.every(now);
    return { copy, keys: new Set(copy.pictures.map(now)), isWhole };
  });
  const told = new Set(texts.flatMap(({ keys }) => [...keys]));
  // Earlier versions have noted an empty text for each page without words.
  const silent = [layout.silent ?? [], ...copies.flatMap((copy) => (saysSomething(copy) ? [] : [copy.pictures]))];
  const others = silent.map((keys) => new Set(keys.filter((key) => !told.has(key))));
  const claims = layoutMediaPages(layout).flatMap(({ items, start }) => {
    const count = (keys: ReadonlySet<string | undefined>) => items.filter((item) => keys.has(keyOf(item))).length;
    const most = Math.max(...[...texts.map(({ keys }) => keys), ...others].map(count));
    return texts.flatMap(({ copy, keys, isWhole }) => {
      const [own, first] = [count(keys), items.findIndex((item) => keys.has(keyOf(item)))];
      return own > 0 && (isWhole || own === most) ? { copy, start, own, all: items.length, place: start + first } : [];
    });
  });
  // Those that have fewer pages to choose from go first.
  const choice = grouped(claims.map(({ copy, start }) => [copy, start]));
  const choices = ({ copy }: { copy: KnownCopy }) => (copy.beside && choice.get(copy)?.length) || 0;
  const inTurn = claims.toSorted(
    (one, other) =>
      other.own - one.own || one.all - other.all || choices(one) - choices(other) || one.place - other.place,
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
