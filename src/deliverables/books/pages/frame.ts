import { joined } from '../../../shell/texts';
import { SOFT_TITLE } from '../../furnishing/items';
import type { Book } from '../plan/book';
import type { LayoutPage } from '../plan/page-plan';
import type { PagePiece } from './piece';
import type { Sheet } from './sheet';
import { setText, topOnLine } from './type';

/** Where a page stands in its book, from 0. */
export interface PagePlace {
  page: number;
  pages: number;
}

/** What the counter in the corner takes of a head's width. */
const COUNTER = 170;
/** Where a head of one line stands. */
const HEAD_LINE = 76;

/** The sheet of a page: below a head of one line, it has more room. */
export function sheetBelowHead(page: LayoutPage, sheet: Sheet): Sheet {
  return page.kind === 'media' ? { ...sheet, top: 124 } : sheet;
}

/** What every page but the cover has above and below its own content. */
export function pageFrame(page: LayoutPage, { layout }: Book, sheet: Sheet, place: PagePlace): PagePiece[] {
  const head = page.kind === 'media' ? bookHead(layout, sheet, place) : pageHead(page, layout, sheet, place);
  return [...head, ...pageFoot(layout.studio, sheet)];
}

/** Pages of pictures have titles of their own: what the whole book is called stands small above them. */
function bookHead(layout: Book['layout'], sheet: Sheet, place: PagePlace): PagePiece[] {
  const { width, margin, unit, style } = sheet;
  const { title, subtitle } = namesOf(layout);
  const type = { size: unit * 0.0115, color: style.muted };
  const y = topOnLine(HEAD_LINE, type.size);
  const room = width - 2 * margin - COUNTER;
  const name = setText(title, { ...type, weight: 700, color: style.ink }, { x: margin, y, width: room, least: 0.8 });
  const taken = name.lines[0]?.width ?? 0;
  const x = margin + taken + type.size * 1.5;
  const more = setText(subtitle, type, { x, y, width: margin + room - x });
  return [
    { x: margin, y: 40, width: 34, height: 4, fill: style.accent },
    { ...name, width: taken },
    // Half of it would say nothing.
    ...(more.lines[0]?.text === subtitle.trim() ? [more] : []),
    pageCounter(sheet, place, HEAD_LINE),
    { x: margin, y: 97, width: width - 2 * margin, height: 1, fill: style.hairline },
  ];
}

function pageHead(page: LayoutPage, layout: Book['layout'], sheet: Sheet, place: PagePlace): PagePiece[] {
  const { width, margin, style } = sheet;
  const { title, subtitle } = headingOf(page, layout);
  const room = width - 2 * margin - COUNTER;
  return [
    { x: margin, y: 40, width: 34, height: 4, fill: style.accent },
    setText(
      title,
      { size: width * 0.031, weight: 700, color: style.ink },
      { x: margin, y: topOnLine(105, width * 0.031), width: room, least: 0.6 },
    ),
    setText(
      subtitle,
      { size: sheet.unit * 0.0122, color: style.muted },
      { x: margin, y: 122, width: room, least: 0.8 },
    ),
    pageCounter(sheet, place, 88),
    { x: margin, y: 161, width: width - 2 * margin, height: 2, fill: style.hairline },
  ];
}

/** What a book is called. */
function namesOf({ title, subtitle }: Book['layout']): { title: string; subtitle: string } {
  return { title: title || '室内设计方案', subtitle: subtitle || '空间效果图方案' };
}

function headingOf(page: LayoutPage, layout: Book['layout']): { title: string; subtitle: string } {
  if (page.kind !== 'soft-board' && page.kind !== 'soft') return namesOf(layout);
  const { room, title, items } = page.soft;
  // What the tool is called says nothing to a client.
  const own = title === SOFT_TITLE ? '' : title;
  const [name, rest] =
    page.kind === 'soft-board' ? ['软装选品', `${items.length} 项`] : ['软装清单', `${items.length} 项 · 金额为单价`];
  return { title: room ? `${room} ${name}` : own || name, subtitle: joined(own, rest) };
}

function pageCounter({ width, margin, unit, style }: Sheet, { page, pages }: PagePlace, line: number): PagePiece {
  const type = { size: unit * 0.0098, color: style.muted };
  const y = topOnLine(line, type.size);
  return setText(`${page + 1} / ${pages}`, type, { x: width - margin, y, width: 160, align: 'right' });
}

function pageFoot(studio: string, { width, height, margin, unit, style }: Sheet): PagePiece[] {
  const type = { size: unit * 0.0098, color: style.muted };
  const y = topOnLine(height - 38, type.size);
  return [
    setText(studioName(studio), type, { x: margin, y, width: width / 2 }),
    setText(today(), type, { x: width - margin, y, width: width / 4, align: 'right' }),
  ];
}

export function studioName(studio: string): string {
  return studio.trim() || '岚筑 VIRDA · 室内设计方案';
}

/** As a short date: 2026/3/5. */
export function today(): string {
  return new Date().toLocaleDateString('zh-CN');
}
