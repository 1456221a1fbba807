import serif from '@fontsource/noto-serif-sc/files/noto-serif-sc-chinese-simplified-900-normal.woff2?url';
import { imageSizeFromDataURLHeader } from '../../providers/pictures/image-size';
import { asDataURL } from '../../shell/workers/off-screen';
import type { SendAhead } from '../../storage/export/save-web-page';
import { captionOf } from '../books/config/items';
import type { LayoutItem } from '../books/config/layout-config';
import { layoutStyleMeta } from '../books/config/styles';
import { USUAL_CONCEPT } from '../books/pages/cover-page';
import { studioName, today } from '../books/pages/frame';
import { priceOf, surfaceOf } from '../books/pages/furnishing-pages';
import { bookPictureURL } from '../books/pages/picture-url';
import { layoutConceptParagraphs } from '../books/pages/type';
import type { Book, BookPicture } from '../books/plan/book';
import { defaultLayoutPageCopy, hasPageCopy, layoutPageCopy, type PageWords } from '../books/plan/page-copy';
import { layoutMediaPages, type MediaPage } from '../books/plan/page-plan';
import { SOFT_TITLE, type SoftConfig, type SoftItem } from '../furnishing/items';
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
  for (const [place, item] of layout.items.entries()) {
    const picture = await read(book, book.pictures.get(item), EDGE, reading);
    const marks = book.pictures.get(item)?.marks;
    pictures.set(item, { ...picture, caption: captionOf(item) || '效果图', place: place + 1, marks });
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
    copy: sharedCopy(book),
    lists,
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

function roomsOf({ layout }: Book, pictures: ReadonlyMap<LayoutItem, WebPicture>): WebRoom[] {
  const pages = layoutMediaPages(layout);
  return [...new Set(layout.items.map(roomOf))].map((name) => {
    const items = layout.items.filter((item) => roomOf(item) === name);
    const own = pages.filter((page) => hasPageCopy(layout, page) && roomsOn(page).every((room) => room === name));
    const written = saidOnce(own.map((page) => layoutPageCopy(layout, page)));
    const copy = written.length > 0 ? written : [{ title: '', body: defaultLayoutPageCopy({ items }).body }];
    return {
      name,
      pictures: items.flatMap((item) => pictures.get(item) ?? []),
      // The room is called by its name already.
      copy: copy.map(({ title, body }) => ({ title: title === name ? '' : title, body })),
    };
  });
}

/** What was written for pages with several rooms. */
function sharedCopy({ layout }: Book): PageWords[] {
  const shared = layoutMediaPages(layout).filter((page) => roomsOn(page).length > 1 && hasPageCopy(layout, page));
  return saidOnce(shared.map((page) => layoutPageCopy(layout, page)));
}

function saidOnce(copy: readonly PageWords[]): PageWords[] {
  return copy.filter(({ body }, place) => copy.findIndex((other) => other.body === body) === place);
}

function roomsOn({ items }: MediaPage): string[] {
  return [...new Set(items.map(roomOf))];
}

function roomOf({ room }: LayoutItem): string {
  return room.trim() || NO_ROOM;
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
