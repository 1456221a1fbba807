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
function sharedRooms(items: MediaPage['items']): string[] {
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
  // Who goes on with a text has the whole page before him.
  const next = copy
    ? { ...copy, ...words, pictures: distinct([...copy.pictures.map(lastOf(layout)), ...keys]) }
    : newCopy(layout, keys, words);
  const others = copies.filter((each) => each !== copy);
  layout.pageCopy = placed(saysSomething(next) ? [next, ...others] : others, layout);
}

/** The words of a book with a new text for these pictures, in place of the one that stands on their page. */
export function withCopyFor(layout: LayoutConfig, pictures: readonly string[], words: PageWords): LayoutPageCopy[] {
  const copies = copiesOf(layout);
  const last = lastOf(layout);
  const wanted = new Set(pictures.map(last));
  const own = ({ items }: MediaPage) => items.map(keyOf).filter((key) => wanted.has(key));
  const [page] = layoutMediaPages(layout).toSorted((one, other) => own(other).length - own(one).length);
  const earlier = page && wordsOnPages(layout, copies).get(page.start);
  const isReplaced = page && earlier?.pictures.some((key) => own(page).includes(last(key)));
  const others = isReplaced ? copies.filter((copy) => copy !== earlier) : copies;
  return placed([newCopy(layout, pictures, words), ...others], layout);
}

function newCopy(layout: LayoutConfig, pictures: readonly string[], words: PageWords): KnownCopy {
  return { ...words, id: pictures.join(' '), start: 0, pictures: [...pictures], written: nextTime(layout) };
}

/** Later than all that has come into a book, or was written there. */
function nextTime({ items, pageCopy }: LayoutConfig): number {
  return Math.max(0, ...items.map(({ came = 0 }) => came), ...pageCopy.map(({ written = 0 }) => written)) + 1;
}

/** The book with these pictures in place of its own. Its words go with theirs. */
export function withItems<Book extends LayoutConfig>(book: Book, items: LayoutItem[]): Book {
  // Until it is changed, a book of an earlier version shows what it has shown there.
  const pageCopy = copiesOf(book).map((copy) => ({ ...copy, written: copy.written ?? 0 }));
  const known = new Set(book.items.map(keyOf));
  const came = nextTime(book);
  const next = seenWith(
    { ...book, pageCopy },
    items.map((item) => (known.has(keyOf(item)) ? item : { ...item, came })),
  );
  // Nobody asks again for what had no words.
  const there = new Set(items.map(keyOf));
  const told = new Set([
    ...pageCopy.flatMap(({ pictures }) => pictures),
    ...(next.gone ?? []).map((each) => each.next),
  ]);
  return {
    ...next,
    silent: next.silent?.filter((key) => there.has(key)),
    gone: next.gone?.filter((each) => each.next || told.has(each.id)),
  };
}

/** The same for a book that is only looked at. */
export function seenWith<Book extends LayoutConfig>(book: Book, items: LayoutItem[]): Book {
  const copies = copiesOf(book);
  if (!copies.some(saysSomething)) return { ...book, items };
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
  const last = lastOf(book);
  return inOrder(
    copies.map((copy) => {
      const [start = -1] = copy.pictures.flatMap((key) => places.get(last(key)) ?? []).toSorted((a, b) => a - b);
      return { ...copy, start };
    }),
  );
}

/**
 * What has gone from a book that gets these pictures, and what has come in its place. Whoever renders a room again keeps its
 * words: for each picture that has gone, one comes under them that is newer than they are, and that nobody has written for.
 */
function goneFrom(book: LayoutConfig, copies: readonly KnownCopy[], items: LayoutItem[]): GonePicture[] {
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
  const gone = new Map([...known].filter(([id]) => !there.has(id)));
  const last = lastOf({ items, gone: [...gone.values()] });
  const taken = new Set(texts.flatMap(({ pictures }) => [...pictures, ...pictures.map(last)]));
  for (const [id, own] of grouped(texts.flatMap((text) => text.pictures.map((key) => [last(key), text] as const)))) {
    const each = gone.get(id);
    const isNew = ({ came = 0 }: LayoutItem) => own.some(({ written = 0 }) => came >= written);
    const heir = each && items.find((item) => !taken.has(keyOf(item)) && isNew(item) && showsAgain(item, each));
    if (!heir) continue;
    taken.add(keyOf(heir));
    gone.set(id, { id, next: keyOf(heir) });
  }
  return [...gone.values()];
}

/** Whether a picture shows what one showed that has gone: by its photograph or, where it had none, by its room. */
function showsAgain(picture: LayoutItem, { id, photograph, made, room = '' }: GonePicture): boolean {
  // What is said of a photograph, or of a plan, is not said of its renderings.
  if (picture.photograph === id) return !!made || !picture.made;
  if (photograph && photograph !== id) return picture.photograph === photograph && keyOf(picture) !== photograph;
  return (made || !photograph) && picture.made !== false && room.trim() !== '' && picture.room.trim() === room.trim();
}

/** Answers which picture has last stood in the place of this one: what has come for it can go as well. */
function lastOf({ items, gone = [] }: Pick<LayoutConfig, 'items' | 'gone'>): (key: string) => string {
  const heirs = new Map(gone.map(({ id, next }) => [id, next]));
  for (const item of items) heirs.delete(keyOf(item));
  return (key) => {
    let last = key;
    // A file can name them in a circle.
    for (let steps = heirs.size; steps > 0 && heirs.get(last); steps -= 1) last = heirs.get(last) ?? last;
    return last;
  };
}

/**
 * The words of each page, by the place where it starts: those that were written for more of its pictures than any others. Where
 * their pictures have come apart, words stand on one page alone: where most of them are, with the fewest others. As long as all
 * of them are there, they have a page, unless other words stand on each.
 */
function wordsOnPages(layout: LayoutConfig, copies = copiesOf(layout)): Map<number, KnownCopy> {
  const there = new Set(layout.items.map(keyOf));
  const last = lastOf(layout);
  const texts = copies.filter(saysSomething).map((copy) => {
    const keys = new Set(copy.pictures.map(last));
    return { copy, keys, isWhole: copy.written !== undefined && [...keys].every((key) => there.has(key)) };
  });
  const told = new Set(texts.flatMap(({ keys }) => [...keys]));
  // Earlier versions have noted an empty text for each page without words.
  const silent = [layout.silent ?? [], ...copies.flatMap((copy) => (saysSomething(copy) ? [] : [copy.pictures]))];
  const others = silent.map((keys) => ({ copy: null, keys: keys.filter((key) => !told.has(key)), isWhole: false }));
  const owners = grouped([...texts, ...others].flatMap((text) => [...text.keys].map((key) => [key, text] as const)));
  const claims = layoutMediaPages(layout).flatMap(({ items, start }) => {
    const here = items.flatMap((item) => (owners.get(keyOf(item)) ?? []).map((text) => [text, item] as const));
    const counts = [...grouped(here)].map(([text, { length: own }]) => ({ ...text, own }));
    const most = Math.max(...counts.map(({ own }) => own));
    return counts.flatMap(({ copy, isWhole, own }) =>
      copy && (isWhole || own === most) ? { copy, start, own, all: items.length } : [],
    );
  });
  const choice = grouped(claims.map(({ copy, start }) => [copy, start]));
  const choices = ({ copy }: { copy: KnownCopy }) => (copy.written !== undefined && choice.get(copy)?.length) || 0;
  const placed = (turn: (claim: { copy: KnownCopy }) => number) => {
    const found = new Map<number, KnownCopy>();
    const taken = new Set<KnownCopy>();
    const inTurn = claims.toSorted(
      (one, other) => other.own - one.own || one.all - other.all || turn(one) - turn(other),
    );
    for (const { copy, start } of inTurn) {
      if (taken.has(copy) || found.has(start)) continue;
      taken.add(copy);
      found.set(start, copy);
    }
    return found;
  };
  // On a tie, those that have no other page go first; the others only where more texts are seen then.
  const inOrder = placed((claim) => Math.min(choices(claim), 2));
  const most = placed(choices);
  return most.size > inOrder.size ? most : inOrder;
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
