import serif from '@fontsource/noto-serif-sc/files/noto-serif-sc-chinese-simplified-900-normal.woff2?url';
import { grouped } from '../../contract/grouped';
import { imageSizeFromDataURLHeader } from '../../providers/pictures/image-size';
import { asDataURL } from '../../shell/workers/off-screen';
import { captionsOf } from '../books/config/items';
import type { LayoutItem } from '../books/config/layout-config';
import { layoutStyleMeta } from '../books/config/styles';
import { USUAL_CONCEPT } from '../books/pages/cover-page';
import { studioName, today } from '../books/pages/frame';
import { priceOf, surfaceOf } from '../books/pages/furnishing-pages';
import { bookPictureURL } from '../books/pages/picture-url';
import { layoutConceptParagraphs } from '../books/pages/type';
import type { Book } from '../books/plan/book';
import type { BookPicture } from '../books/plan/book-picture';
import { defaultLayoutPageCopy, hasPageCopy, layoutPageCopy } from '../books/plan/page-copy';
import { layoutGridSpec, layoutMediaPages, type MediaPage } from '../books/plan/page-plan';
import { SOFT_TITLE, type SoftConfig, type SoftItem } from '../furnishing/items';
import type { SendAhead } from './save-web-page';
import { type WebItem, type WebList, type WebPicture, type WebRoom, webPage } from './web/page';

/** The most pixels on the longer side: of a rendering, and of what shows a piece of furnishing. */
const EDGE = 1800;
const SMALL_EDGE = 600;

const NO_ROOM = '空间展示';

interface Reading {
  /** Called with each picture that is about to be read. */
  next(): void;
  /** What those are called that cannot be read. */
  unread: string[];
  /** Takes each picture; answers what stands for it in the page. */
  sendAhead: SendAhead;
}

/** A book as one page of the web. Its pictures are read and sent ahead one after the other. */
export async function buildLayoutWebHTML(book: Book, reading: Reading): Promise<string> {
  const { layout, softs } = book;
  const pictures = new Map<LayoutItem, WebPicture>();
  const captions = captionsOf(layout.items);
  for (const [place, item] of layout.items.entries()) {
    const picture = await read(book, book.pictures.get(item), EDGE, reading);
    const marks = book.pictures.get(item)?.marks;
    pictures.set(item, { ...picture, caption: captions.get(item) ?? '', place: place + 1, marks });
  }
  const lists: WebList[] = [];
  for (const soft of softs) lists.push(await listOf(soft, book, reading));
  const paragraphs = layoutConceptParagraphs(layout.concept);
  return webPage({
    title: layout.title.trim() || '室内设计方案',
    subtitle: layout.subtitle.trim(),
    concept: paragraphs.length > 0 ? paragraphs : [USUAL_CONCEPT],
    style: layoutStyleMeta(layout),
    font: await asDataURL(await (await fetch(serif)).blob()),
    hero: [...pictures.values()].find(({ url }) => url),
    rooms: roomsOf(book, pictures),
    lists,
    mark: layout.studio.trim() || '岚筑 VIRDA',
    imprint: studioName(layout.studio),
    date: today(),
  });
}

async function read(
  book: Book,
  picture: BookPicture | undefined,
  edge: number,
  { next, unread, sendAhead }: Reading,
): Promise<Pick<WebPicture, 'url' | 'width' | 'height'>> {
  const nothing = { url: '', width: 0, height: 0 };
  if (!picture) return nothing;
  next();
  const url = await bookPictureURL(picture, book.projectPath, edge);
  if (!url) {
    unread.push(picture.name);
    return nothing;
  }
  const { w: width = 0, h: height = 0 } = imageSizeFromDataURLHeader(url) ?? {};
  return { url: await sendAhead(url), width, height };
}

/** What a page of the book has of a room, whether somebody has written for the page, and whether these words stand there. */
type RoomPart = MediaPage & { isWritten: boolean; hasWords: boolean };

/** A section for each room. The words of a page stand with the room that has most of its pictures. */
function roomsOf({ layout }: Book, pictures: ReadonlyMap<LayoutItem, WebPicture>): WebRoom[] {
  const parts = layoutMediaPages(layout).flatMap((page) => {
    const rooms = [...grouped(page.items.map((item) => [item.room.trim() || NO_ROOM, item]))];
    const [most] = rooms.toSorted(([, one], [, other]) => other.length - one.length);
    const isWritten = layoutPageCopy(layout, page).body !== defaultLayoutPageCopy(page).body;
    return rooms.map((room): [string, RoomPart] => {
      const [name, items] = room;
      return [name, { ...page, items, isWritten, hasWords: room === most && hasPageCopy(layout, page) }];
    });
  });
  return [...grouped(parts)].map(([name, own]) => {
    // Said of each page, the usual words would say the same again and again. Where all is written, the book has none of them.
    const hasUsual = !own.some(({ hasWords }) => hasWords) && !own.every(({ isWritten }) => isWritten);
    const usual = hasUsual ? defaultLayoutPageCopy({ items: own.flatMap(({ items }) => items) }).body : '';
    const pages = joinedParts(own, layoutGridSpec(layout).capacity).map((part, place) => {
      const { title, body } = part.hasWords
        ? layoutPageCopy(layout, part)
        : { title: '', body: place === 0 ? usual : '' };
      // The room is called by its name already.
      return {
        title: title === name ? '' : title,
        body,
        pictures: part.items.flatMap((item) => pictures.get(item) ?? []),
      };
    });
    return { name, pages };
  });
}

/** Pictures without words stand together, as many as on a page. */
function joinedParts(parts: readonly RoomPart[], most: number): RoomPart[] {
  const joined: RoomPart[] = [];
  for (const part of parts) {
    const last = joined.at(-1);
    const isMore = last && !last.hasWords && !part.hasWords && last.items.length + part.items.length <= most;
    if (isMore) joined.splice(-1, 1, { ...last, items: [...last.items, ...part.items] });
    else joined.push(part);
  }
  return joined;
}

async function listOf({ room, title, items }: SoftConfig, book: Book, reading: Reading): Promise<WebList> {
  const shown: WebItem[] = [];
  for (const item of items) shown.push(await itemOf(item, book, reading));
  // What the tool is called says nothing to a client.
  return { name: room.trim() || (title === SOFT_TITLE ? '' : title.trim()), items: shown };
}

async function itemOf(item: SoftItem, book: Book, reading: Reading): Promise<WebItem> {
  const { name, category, brand, note, qty, link } = item;
  const { product, crop } = book.furnishing.get(item) ?? {};
  return {
    name: name || '未命名软装',
    category,
    brand,
    note,
    link,
    surface: surfaceOf(item),
    quantity: qty || 1,
    price: priceOf(item, ''),
    product: (await read(book, product, SMALL_EDGE, reading)).url,
    crop: (await read(book, crop?.(product ? 5 / 4 : 1), SMALL_EDGE, reading)).url,
  };
}
