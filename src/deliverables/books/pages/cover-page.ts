import type { Book } from '../plan/book';
import type { LayoutPage } from '../plan/page-plan';
import { type PagePlace, studioName, today } from './frame';
import type { PagePiece } from './pieces';
import type { Sheet } from './sheet';
import { setText } from './type';

/** The first page: a picture of the design, and what it is about. */
export async function coverPieces(
  { item }: Extract<LayoutPage, { kind: 'cover' }>,
  { layout, pictures }: Book,
  sheet: Sheet,
  { page, pages }: PagePlace,
): Promise<PagePiece[]> {
  const { width, height, unit, style, margin, aspect } = sheet;
  const isUpright = aspect !== '16:9';
  const hero = isUpright
    ? { x: 0, y: 0, width, height: Math.round(height * 0.56) }
    : { x: 0, y: 0, width: Math.round(width * (style.id === 'minimal' ? 0.55 : 0.57)), height };
  const x = isUpright ? margin : hero.width + 68;
  const y = isUpright ? hero.height + 66 : 88;
  const room = isUpright ? width - 2 * margin : width - hero.width - 136;
  const picture = pictures.get(item) ?? { src: item.src, name: item.label };

  const label = setText(
    'DESIGN CONCEPT  /  设计概念',
    { size: unit * 0.0098, weight: 700, color: style.muted },
    { x, y: y + 22, width: room },
  );
  const title = setText(
    layout.title || '室内设计方案',
    { size: width * (isUpright ? 0.035 : 0.03), isSerif: true, color: style.ink, leading: 1.3 },
    { x, y: label.y + label.height + 28, width: room, most: 2, least: 0.6 },
  );
  const subtitle = setText(
    layout.subtitle,
    { size: unit * 0.0125, color: style.muted },
    { x, y: title.y + title.height + 24, width: room },
  );
  const rule = { x, y: subtitle.y + subtitle.height + 32, width: Math.min(180, room), height: 1, fill: style.hairline };
  const foot = { size: unit * 0.0095, color: style.muted };
  const end = height - 52 - foot.size;
  const type = { size: unit * 0.0118, color: style.ink, leading: 1.75 };
  const lines = Math.max(4, Math.floor((end - 40 - rule.y - 32) / (type.size * type.leading)));
  return [
    { ...hero, picture, fit: 'cover', ground: style.panel },
    { x, y, width: 42, height: 4, fill: style.accent },
    label,
    title,
    subtitle,
    rule,
    setText(layout.concept.trim() || layout.subtitle || '空间效果图方案', type, {
      x,
      y: rule.y + 32,
      width: room,
      most: lines,
      isJustified: true,
    }),
    setText(studioName(layout.studio), foot, { x, y: end, width: room * 0.6 }),
    setText(`${page + 1} / ${pages}  ·  ${today()}`, foot, {
      x: width - margin,
      y: end,
      width: room * 0.4,
      align: 'right',
    }),
  ];
}
