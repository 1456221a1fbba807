/*
 * Lays out the pages of furnishing as flat lists of positioned pieces, and draws nothing itself. A
 * page's kind picks cards with pictures or the rows of a list; a page without items gets one hint
 * instead. Both layouts measure from the sheet's margins, edges and unit, and number their items
 * from the page's start, so that numbers run on across pages. Price texts are formed in one place
 * for both.
 */
import type { Box } from '../../../canvas/stage/view/box';
import { joined } from '../../../shell/texts';
import { type SoftItem, softMoney } from '../../furnishing/items';
import type { Book } from '../plan/book';
import type { SoftPage } from '../plan/page-plan';
import type { PagePiece } from './piece';
import type { Sheet } from './sheet';
import { setText, type Type, topOnLine } from './type';

/** Between the cards of a page. */
const GAP = { across: 48, down: 28 };
/** Below the line that a card begins with. */
const CARD_PAD = 16;
/** Of a card's width, its pictures take so much. */
const PICTURES = 0.46;

/** The parts of a list's width, and how far a column's text is from its edge. */
const COLUMNS = { number: 0.07, name: 0.44, brand: 0.21, quantity: 0.1, price: 0.18 };
/**
 * Taken off at both sides of a column, so a text has its column's width less 28.
 */
const CELL_PAD = 14;
const HEAD = 38;

/** What stands on a page of furnishing between its head and its foot. */
export async function furnishingPieces(page: SoftPage, book: Book, sheet: Sheet): Promise<PagePiece[]> {
  const { margin, top, unit, width, style } = sheet;
  if (page.items.length === 0) {
    const type = { size: unit * 0.012, color: style.muted };
    return [
      setText('还没有软装明细，双击软装节点即可录入。', type, { x: margin, y: top + 30, width: width - 2 * margin }),
    ];
  }
  return page.kind === 'soft-board' ? boardPieces(page, book, sheet) : listPieces(page, sheet);
}

/** Cards of the same size on every page, however many there are on the last one. */
function boardPieces({ items, start }: SoftPage, book: Book, sheet: Sheet): PagePiece[] {
  const { margin, top, bottom, width: paper, aspect } = sheet;
  const rows = aspect === 'A4' ? 3 : 2;
  const width = (paper - 2 * margin - GAP.across) / 2;
  // There is one gap fewer than there are rows: 900 of height in three rows is (900 - 56) / 3,
  // about 281 for each card. A page must hold at most two items for each row, or cards land below
  // the bottom.
  const height = (bottom - top - GAP.down * (rows - 1)) / rows;
  return items.flatMap((item, place) => {
    const x = margin + (place % 2) * (width + GAP.across);
    const y = top + Math.floor(place / 2) * (height + GAP.down);
    return cardPieces(item, start + place, { x, y, width, height }, book, sheet);
  });
}

function cardPieces(item: SoftItem, place: number, card: Box, book: Book, sheet: Sheet): PagePiece[] {
  const { unit, style } = sheet;
  const { muted, ink } = style;
  const across = card.width * PICTURES;
  const pictures = { x: card.x, y: card.y + CARD_PAD, width: across, height: card.height - CARD_PAD };
  const shown = picturePieces(item, pictures, book, sheet);
  // Without pictures the words take the whole card. In a card 700 wide with pictures they begin
  // 322 + 18 from its left and have 360.
  const x = shown.length > 0 ? card.x + across + 18 : card.x;
  const width = card.x + card.width - x;
  const end = card.y + card.height;

  const strong: Type = { size: unit * 0.0128, weight: 700, color: ink };
  const plain: Type = { size: unit * 0.0097, color: muted, leading: 1.65 };
  // Hangs from the card's lower edge rather than from the words above, and so also bounds how far
  // the facts may go down.
  const foot = { x, y: end - strong.size * 0.95, width };
  const number = setText(
    String(place + 1),
    { ...strong, size: unit * 0.0105, color: muted },
    { ...foot, y: pictures.y },
  );
  const name = setText(
    item.name || '未命名软装',
    { size: unit * 0.0155, weight: 700, color: ink, leading: 1.35 },
    { x, y: number.y + number.height + unit * 0.0085, width, most: 2, least: 0.85 },
  );
  const pieces: PagePiece[] = [
    { x: card.x, y: card.y, width: card.width, height: 1, fill: style.hairline },
    ...shown,
    number,
    name,
  ];
  let y = name.y + name.height + unit * 0.01;
  const facts: [text: string, color: string][] = [
    [surfaceOf(item) || item.category, muted],
    [item.brand, ink],
    [item.note, muted],
  ];
  for (const [text, color] of facts) {
    const step = plain.size * (plain.leading ?? 1);
    // Room is kept for one line size above the foot: with a size of 16, a step of 26.4 and 100
    // left, (100 - 16) / 26.4 gives 3 lines. Once less than a line fits, y stays as it is and the
    // facts after it are dropped too.
    const most = Math.min(4, Math.floor((foot.y - y - plain.size) / step));
    if (!text.trim() || most < 1) continue;
    const fact = setText(text, { ...plain, color }, { x, y, width, most });
    pieces.push(fact);
    // The gap to the next fact equals that between two lines of one.
    y = fact.y + fact.height + step - plain.size;
  }
  // Price and quantity share the foot 70 to 30. A text aligned to the right takes its right edge
  // as x, hence x + width.
  return [
    ...pieces,
    setText(priceOf(item, '价格待定'), strong, { ...foot, width: width * 0.7 }),
    setText(
      `×${item.qty || 1}`,
      { ...strong, weight: 500 },
      { ...foot, x: x + width, width: width * 0.3, align: 'right' },
    ),
  ];
}

/** The product above its place in the rendering, each of them whole; one alone has all of the room. */
function picturePieces(item: SoftItem, room: Box, book: Book, { style }: Sheet): PagePiece[] {
  const { product, crop } = book.furnishing.get(item) ?? {};
  const between = 8;
  // Two pictures halve the room less 8 between them: 308 of height gives 150 each. The crop is
  // then asked for in the shape of its half.
  const height = product && crop ? (room.height - between) / 2 : room.height;
  const shown = [
    ...(product ? [{ picture: product, ground: '#ffffff' }] : []),
    ...(crop ? [{ picture: crop(room.width / height), ground: style.panel }] : []),
  ];
  return shown.map((each, place) => ({
    ...each,
    fit: 'contain',
    x: room.x,
    y: room.y + place * (height + between),
    width: room.width,
    height,
  }));
}

function listPieces({ items, start }: SoftPage, sheet: Sheet): PagePiece[] {
  const { margin, width: paper, style, unit, aspect } = sheet;
  const width = paper - 2 * margin;
  const top = sheet.top + 14;
  const high = aspect === 'A4' ? 62 : 52;
  const head: Type = { size: unit * 0.0105, weight: 700, color: style.muted };
  const stripe = style.light ? 'rgba(32,32,30,.035)' : 'rgba(255,255,255,.035)';
  return [
    { x: margin, y: top, width, height: HEAD, fill: style.panel },
    ...cellsOf(sheet, top + 25, {
      number: ['序号', head],
      name: ['软装 / 类别', head],
      brand: ['品牌', head],
      quantity: ['数量', head],
      price: ['单价', head],
    }),
    ...items.flatMap((item, row) => {
      const y = top + HEAD + row * high;
      // Lines are measured down from the row's top. In a row 52 high, a name with a category
      // stands at 22.9 to leave room beneath it; one without stands at 31.2, level with the other
      // cells.
      const line = y + high * (item.category.trim() ? 0.44 : 0.6);
      const middle = y + high * 0.6;
      const plain: Type = { size: unit * 0.0098, color: style.muted };
      const strong: Type = { ...plain, color: style.ink };
      const small: Type = { size: unit * 0.0088, color: style.muted };
      return [
        ...(row % 2 ? [{ x: margin, y, width, height: high, fill: stripe }] : []),
        { x: margin, y: y + high - 1, width, height: 1, fill: style.hairline },
        ...cellsOf(sheet, line, { name: [item.name || '未命名软装', { ...strong, size: unit * 0.0108, weight: 500 }] }),
        ...cellsOf(sheet, line + small.size * 1.5, { name: [item.category, small] }),
        ...cellsOf(sheet, middle, {
          number: [String(start + row + 1), plain],
          brand: [item.brand || '—', plain],
          quantity: [String(item.qty || 1), strong],
          price: [priceOf(item, '待定'), strong],
        }),
      ];
    }),
  ];
}

type Column = keyof typeof COLUMNS;

/** Texts that stand on one line of a list, each in its column. */
function cellsOf({ margin, width: paper }: Sheet, line: number, texts: Partial<Record<Column, [string, Type]>>) {
  const pieces: PagePiece[] = [];
  let left = margin;
  // String keys come in the order they are written, so COLUMNS also sets the order from left to
  // right.
  for (const [name, part] of Object.entries(COLUMNS) as [Column, number][]) {
    const width = (paper - 2 * margin) * part;
    const [text, type] = texts[name] ?? [];
    if (text && type) {
      const isAmount = name === 'quantity' || name === 'price';
      const x = isAmount ? left + width - CELL_PAD : left + CELL_PAD;
      const place = { x, y: topOnLine(line, type.size), width: width - 2 * CELL_PAD, least: 0.85 };
      pieces.push(setText(text, type, isAmount ? { ...place, align: 'right' } : place));
    }
    // Moves on even where a column has no text: the others keep their place, which lets a row be
    // set in several calls.
    left += width;
  }
  return pieces;
}

/** What it is made of, and its colour. */
export function surfaceOf({ material, color }: Pick<SoftItem, 'material' | 'color'>): string {
  return joined(material.trim(), color.trim());
}

/**
 * A price of zero, below zero or NaN counts as not known and gives the caller's own words.
 */
export function priceOf({ price }: Pick<SoftItem, 'price'>, unknown: string): string {
  return price > 0 ? softMoney(price) : unknown;
}
