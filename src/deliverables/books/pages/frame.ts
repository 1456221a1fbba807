import { joined } from '../../../shell/texts';
import { SOFT_TITLE } from '../../furnishing/items';
import type { Book } from '../plan/book';
import type { LayoutPage } from '../plan/page-plan';
import type { PagePiece } from './pieces';
import type { Sheet } from './sheet';
import { setText } from './type';

/** Where a page stands in its book, from 0. */
export interface PagePlace {
  page: number;
  pages: number;
}

/** What every page but the cover has above and below its own content. */
export function pageFrame(page: LayoutPage, { layout }: Book, sheet: Sheet, place: PagePlace): PagePiece[] {
  const { width, margin, style } = sheet;
  const { title, subtitle } = headingOf(page, layout);
  const room = width - 2 * margin - 170;
  return [
    { x: margin, y: 40, width: 34, height: 4, fill: style.accent },
    setText(
      title,
      { size: width * 0.031, weight: 700, color: style.ink },
      { x: margin, y: 105 - 0.88 * width * 0.031, width: room, least: 0.6 },
    ),
    setText(
      subtitle,
      { size: sheet.unit * 0.0122, color: style.muted },
      { x: margin, y: 122, width: room, least: 0.8 },
    ),
    pageCounter(sheet, place),
    { x: margin, y: 161, width: width - 2 * margin, height: 2, fill: style.hairline },
    ...pageFoot(layout.studio, sheet),
  ];
}

function headingOf(page: LayoutPage, layout: Book['layout']): { title: string; subtitle: string } {
  if (page.kind !== 'soft-board' && page.kind !== 'soft') {
    return { title: layout.title || '室内设计方案', subtitle: layout.subtitle || '空间效果图方案' };
  }
  const { room, title, items } = page.soft;
  // What the tool is called says nothing to a client.
  const own = title === SOFT_TITLE ? '' : title;
  const [name, rest] =
    page.kind === 'soft-board' ? ['软装选品', `${items.length} 项`] : ['软装清单', `${items.length} 项 · 金额为单价`];
  return { title: room ? `${room} ${name}` : own || name, subtitle: joined(own, rest) };
}

function pageCounter({ width, margin, unit, style }: Sheet, { page, pages }: PagePlace): PagePiece {
  const type = { size: unit * 0.0098, color: style.muted };
  return setText(`${page + 1} / ${pages}`, type, { x: width - margin, y: 74, width: 160, align: 'right' });
}

function pageFoot(studio: string, { width, height, margin, unit, style }: Sheet): PagePiece[] {
  const type = { size: unit * 0.0098, color: style.muted };
  const y = height - 38 - type.size * 0.88;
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
