/*
 * Turns a book into the text of a single HTML document that holds its styles, script, font and
 * pictures, so it opens without a server. The entry function writes the head with a content
 * policy, then goes through the rooms, the boards of furnishing and the lists, each with a small
 * function that answers Markup. Strings put into a template are escaped there, and only what is
 * already Markup goes in as it is. Each picture gets two layouts: rows for the screen, and a place
 * on a sheet of paper, which travels along as custom properties in its style.
 */
import { wordsOf } from '../../books/pages/type';
import { galleryRows, NARROWEST, widthOf } from './gallery-rows';
import script from './in-browser.js?raw';
import { Markup, markup } from './markup';
import styles from './page.css?raw';
import { isColumn, onSheet, printedAt } from './sheets';

/** A book as one page of the web: all that stands in it, with its pictures as data URLs. */
export interface WebBook {
  title: string;
  subtitle: string;
  concept: readonly string[];
  style: { id: string; bg: string; ink: string; muted: string; hairline: string; panel: string; accent: string };
  /** That of the headings, as a data URL. */
  font: string;
  /**
   * Without one, its frame is still written and stays empty.
   */
  hero?: WebPicture;
  rooms: readonly WebRoom[];
  lists: readonly WebList[];
  /** Whose page it is; above it as it is scrolled. */
  mark: string;
  imprint: string;
  date: string;
}

export interface WebPicture {
  /** Empty when it cannot be read. */
  url: string;
  /**
   * Width by height gives the shape that both layouts work with, and the two also go into the
   * image tag as its attributes.
   */
  width: number;
  height: number;
  caption: string;
  /** Its place in the book, from 1. */
  place: number;
  /** Where something is seen that can be bought, in shares of the picture. */
  marks?: readonly { x: number; y: number }[] | undefined;
}

/** Pictures with the words that belong to them, if there are any. */
interface WebPage {
  /**
   * Written above the body, and left out together with it: a page without a body shows its
   * pictures alone.
   */
  title: string;
  body: string;
  pictures: readonly WebPicture[];
}

export interface WebRoom {
  name: string;
  pages: readonly WebPage[];
}

export interface WebList {
  name: string;
  items: readonly WebItem[];
}

export interface WebItem {
  name: string;
  /**
   * Stands in on the card when the surface is empty. In the list it stands below the name.
   */
  category: string;
  /** What it is made of, and its colour. */
  surface: string;
  brand: string;
  note: string;
  quantity: number;
  /** Empty when it is not known. */
  price: string;
  /** The product's page, if it is one of the web. */
  link: string;
  /** Pictures of the product, and of its place in the rendering; empty without one. */
  product: string;
  crop: string;
}

/** The navigation has room for so many. */
const LINKED_ROOMS = 6;
/**
 * A board ends after so many cards, while its heading counts all items. With 30 items it says 30
 * and shows 24; the list further down has a row for each.
 */
const SHOWN_ITEMS = 24;
/** In a row that has none. */
const USUAL_SHAPE = 1.5;

/** Writes the page. What stands in the book are texts there: nothing of it runs, and nothing is fetched. */
export async function webPage(book: WebBook): Promise<string> {
  const { title, style, font, rooms, lists } = book;
  const { id, bg, ink, muted, hairline, panel, accent } = style;
  // Each colour becomes a custom property, such as --ink, so the names here have to be those that
  // the styles ask for.
  const colours = Object.entries({ bg, ink, muted, hairline, panel, accent }).map(
    ([name, colour]) => `--${name}:${colour}`,
  );
  const face = `@font-face{font-family:"VIRDA Serif";font-weight:600 700;src:url("${font}") format("woff2")}`;
  // The policy starts from nothing and lets in data URLs, inline styles and the one script with
  // this digest. The digest is taken of the same text that is written between the script tags
  // below; if one of the two were changed alone, the browser would refuse to run it.
  const allowed = `default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'; script-src '${await digestOf(script)}'`;
  const whole = markup`<!doctype html>
<html lang="zh-CN" class="${id}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${allowed}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="referrer" content="no-referrer">
<title>${title}</title>
<style>${new Markup(`${font && face}:root{${colours.join(';')}}\n${styles}`)}</style>
</head>
<body id="top">
<nav class="top">
<a class="mark" href="#top">${book.mark}</a>
${rooms.slice(0, LINKED_ROOMS).map(({ name }, place) => markup`<a class="to" href="#room-${place + 1}">${name}</a>`)}
${lists.length > 0 && markup`<a class="to" href="#soft-board-1">软装选品</a>`}
<button class="print" type="button">打印 / 保存 PDF</button>
</nav>
${hero(book)}
<main>
${rooms.map(room)}
${lists.map(board)}
${lists.map(list)}
</main>
<footer class="imprint"><span>${book.imprint}</span><span>${book.date}</span></footer>
<script>${new Markup(script)}</script>
</body>
</html>
`;
  return whole.text;
}

async function digestOf(text: string): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));
  // btoa takes one character for each byte, so the 32 bytes are made into such a string first.
  return `sha256-${btoa(String.fromCharCode(...digest))}`;
}

function hero({ title, subtitle, concept, hero: picture }: WebBook): Markup {
  return markup`<div class="hero">
<div>${picture && image(picture, picture.caption)}</div>
<div class="bar">
<p class="label">Design Concept · 设计概念</p>
<h1>${breakable(title)}</h1>
${subtitle && markup`<p class="subtitle">${subtitle}</p>`}
<hr>
${concept.map((paragraph) => markup`<p class="paragraph">${paragraph.split('\n').map((line, place) => [place > 0 && markup`<br>`, line])}</p>`)}
</div>
</div>`;
}

/** A title that breaks between its words. */
function breakable(title: string) {
  // A break is allowed before each word but the first. The words are passed on as plain strings,
  // so they are still escaped.
  return wordsOf(title).map((word, place) => [place > 0 && markup`<wbr>`, word]);
}

function heading(name: string, told: string, place: string): Markup {
  return markup`<header class="bar"><h2>${name}</h2><p class="told faint">${told}</p>${place && markup`<span class="place faint">${place}</span>`}</header>`;
}

/**
 * The third parameter is the whole array, as map hands it over; its length is the number of rooms.
 * The second of three says 2 / 3, and a single room says nothing.
 */
function room({ name, pages }: WebRoom, place: number, { length }: readonly WebRoom[]): Markup {
  const count = pages.flatMap(({ pictures }) => pictures).length;
  return markup`<section class="room" id="room-${place + 1}">
${heading(name, `${count} 张画面`, length > 1 ? `${place + 1} / ${length}` : '')}
${pages.map(page)}
</section>`;
}

function page({ title, body, pictures }: WebPage, place: number): Markup {
  // An unreadable picture of 0 by 0 gives NaN here, which falls back to 1.5. One of 60 by 40 has
  // 1.5 of its own.
  const shaped = pictures.map((picture) => ({ picture, shape: picture.width / picture.height || USUAL_SHAPE }));
  // The boxes come back in the order of the pictures. The first page of a room gets less height,
  // as the room's heading stands above it on the same sheet.
  const { boxes, words } = onSheet(
    shaped.map(({ picture, shape }) => ({ shape, caption: picture.caption })),
    { title, body },
    place === 0 ? 'first' : 'next',
  );
  // The rows below count their pictures anew from 0, so a box is looked up by the picture itself
  // and not by its index.
  const places = new Map(pictures.map((picture, place) => [picture, boxes[place]]));
  const copy = markup`<div class="copy${isColumn(words.width) && ' column'}" style="${printedAt(words)}">
${title && markup`<h3 class="written bar">${breakable(title)}</h3>`}<p class="body">${body}</p>
</div>`;
  // A row whose shapes add up to 1.2 is given 100 × 1.2 / 1.5 = 80% of the width; from 1.5 on, it
  // fills all of it.
  return markup`<div class="page">
${body && copy}
${galleryRows(shaped).map((row) => {
  const width = widthOf(row);
  // Upright pictures stay beside each other on a phone.
  const isWide = row.some(({ shape }) => shape > 1);
  return markup`<div class="row${isWide && ' wide'}" style="--width:${Math.min(100, (100 * width) / NARROWEST)}%">
${row.map(({ picture, shape }) => figure(picture, `--shape:${shape};${printedAt(places.get(picture))}`))}
</div>`;
})}
</div>`;
}

/**
 * The style carries the shape and the printed place. A picture without a URL leaves a notice in
 * the same frame, so its row keeps its form. Marks are shares of the picture: an x of 0.25 stands
 * at 25% from the left.
 */
function figure(picture: WebPicture, style: string): Markup {
  const { url, caption, place, marks = [] } = picture;
  return markup`<figure style="${style}">
<div class="picture">
${url ? image(picture, caption) : markup`<div class="missing">图片读取失败</div>`}
${marks.map(({ x, y }) => markup`<span class="mark-at" style="left:${100 * x}%;top:${100 * y}%"></span>`)}
</div>
<figcaption><span>${caption}</span><span class="faint">${String(place).padStart(2, '0')}</span></figcaption>
</figure>`;
}

function image({ url, width, height }: Pick<WebPicture, 'url' | 'width' | 'height'>, alt: string): Markup {
  return markup`<img src="${url}" width="${width}" height="${height}" alt="${alt}">`;
}

/**
 * The ids count from 1, and the navigation links to the first of them, soft-board-1. The tables of
 * the same lists have ids of their own, soft-1 and on.
 */
function board({ name, items }: WebList, place: number): Markup {
  return markup`<section id="soft-board-${place + 1}">
${heading(`${name} 软装选品`, `${items.length} 项`, 'SELECT')}
<div class="board">${items.slice(0, SHOWN_ITEMS).map(card)}</div>
</section>`;
}

function card(item: WebItem, place: number): Markup {
  const { name, surface, category, brand, note, product, crop, price, quantity } = item;
  // Set when one of the two pictures is missing, so the other can have the room of both. With
  // neither, the frame around them is not written and the card is called bare.
  const only = !(product && crop) && 'only';
  const pictures = markup`<div class="pictures">
${product && markup`<img class="product ${only}" src="${product}" alt="${name}">`}
${crop && markup`<img class="${only}" src="${crop}" alt="${name}在效果图中">`}
</div>`;
  return markup`<article class="card${!product && !crop && ' bare'}">
${(product || crop) && pictures}
<div class="facts">
<span class="faint">${place + 1}</span>
<h3>${name}</h3>
<p class="faint">${surface || category}</p>
<p>${brand}</p>
<p class="faint">${note}</p>
<footer><span>${price || '价格待定'}</span><span>×${quantity}</span></footer>
</div>
</article>`;
}

function list({ name, items }: WebList, place: number): Markup {
  // One item with a picture is enough for every row to get a thumbnail or an empty place of that
  // kind; otherwise the names would start at different distances from the edge.
  const isPictured = items.some(({ product, crop }) => product || crop);
  return markup`<section id="soft-${place + 1}">
${heading(`${name} 软装清单`, `${items.length} 项 · 金额为单价`, 'SOFT')}
<table>
<thead><tr><th>序号</th><th>软装</th><th class="brand">品牌</th><th class="number">数量</th><th class="number">单价</th><th>链接</th></tr></thead>
<tbody>
${items.map((item, row) => rowOf(item, row, isPictured))}
</tbody>
</table>
</section>`;
}

function rowOf(item: WebItem, place: number, isPictured: boolean): Markup {
  const { name, category, brand, product, crop, quantity, price, link } = item;
  const picture = product || crop;
  // Names stand below each other.
  const thumb = picture ? markup`<img class="thumb" src="${picture}" alt="">` : markup`<span class="thumb"></span>`;
  // The brand is written twice, here and in a cell of its own. The dot goes between category and
  // brand, and is left out when there is no category.
  const below = [category, brand && markup`<span class="brand-below">${category && ' · '}${brand}</span>`];
  return markup`<tr>
<td class="faint">${place + 1}</td>
<td class="name"><div>${isPictured && thumb}<span>${name}<small>${below}</small></span></div></td>
<td class="brand">${brand || '—'}</td>
<td class="number">${quantity}</td>
<td class="number">${price || '待定'}</td>
<td>${isWebAddress(link) ? markup`<a href="${link}" target="_blank" rel="noopener noreferrer">查看商品</a>` : '—'}</td>
</tr>`;
}

/** Any other address could run something in the reader's browser. */
function isWebAddress(address: string): boolean {
  // Text that is no full address parses to null and ends as an empty protocol, which does not
  // match. So an empty link and a relative one get a dash, just as javascript: and data: do.
  return /^https?:$/.test(URL.parse(address)?.protocol ?? '');
}
