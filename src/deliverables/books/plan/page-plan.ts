import { graphStore } from '../../../canvas/graph/open-graph';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import { canvasNodes } from '../../../canvas/stage/node-list';
import { portionsOf } from '../../../shell/portions';
import type { SoftConfig, SoftItem } from '../../furnishing/items';
import { isSoftNode } from '../../furnishing/soft-node';
import { type LayoutConfig, type LayoutItem, storedColumns } from '../config/layout-config';

interface CoverPage {
  kind: 'cover';
  item: LayoutItem;
  items: [LayoutItem];
  start: 0;
}

/** A page of pictures with some words. */
export interface MediaPage {
  kind: 'media';
  items: LayoutItem[];
  /** The place of its first picture in the book, from 0. */
  start: number;
}

/** A page of furnishing: pieces with their pictures (`soft-board`), or a list with prices (`soft`). */
export interface SoftPage {
  kind: 'soft-board' | 'soft';
  soft: SoftConfig;
  items: SoftItem[];
  /** The place of its first piece in the list, from 0. */
  start: number;
}

interface EmptyPage {
  kind: 'empty';
  items: [];
}

export type LayoutPage = CoverPage | MediaPage | SoftPage | EmptyPage;

/** The size of a page in its own units, in which everything on it is laid out. */
export function layoutPageDimensions(aspect: string): { w: number; h: number } {
  if (aspect === 'A4') return { w: 1240, h: 1754 };
  return aspect === '1:1' ? { w: 1400, h: 1400 } : { w: 1600, h: 900 };
}

/** How many pictures a page of pictures has. Where they stand is decided by their shapes. */
export function layoutGridSpec({ columns, aspect }: Partial<Pick<LayoutConfig, 'columns' | 'aspect'>>): {
  cols: number;
  rows: number;
  capacity: number;
} {
  const cols = storedColumns(columns || 2);
  const rows = cols === 1 ? 1 : aspect === 'A4' ? 3 : 2;
  return { cols, rows, capacity: cols * rows };
}

/** All pages of a book with the furnishing that is connected to it: what every view and every export goes by. */
export function layoutPagePlan(layout: LayoutConfig, softs: readonly SoftConfig[] = []): LayoutPage[] {
  const [item] = layout.items;
  const cover: LayoutPage[] = item ? [{ kind: 'cover', item, items: [item], start: 0 }] : [];
  const pages = [
    ...cover,
    ...layoutMediaPages(layout),
    ...softs.flatMap((soft) => [...layoutSoftBoardPages(soft, layout), ...layoutSoftPages(soft, layout)]),
  ];
  return pages.length > 0 ? pages : [{ kind: 'empty', items: [] }];
}

export function layoutMediaPages(layout: LayoutConfig): MediaPage[] {
  const { capacity } = layoutGridSpec(layout);
  return portionsOf(layout.items, capacity).map((items, page) => ({ kind: 'media', items, start: page * capacity }));
}

function layoutSoftBoardPages(soft: SoftConfig, { aspect }: Pick<LayoutConfig, 'aspect'>): SoftPage[] {
  return softPages('soft-board', soft, aspect === 'A4' ? 6 : 4);
}

function layoutSoftPages(soft: SoftConfig, { aspect }: Pick<LayoutConfig, 'aspect'>): SoftPage[] {
  return softPages('soft', soft, aspect === 'A4' || aspect === '1:1' ? 20 : 10);
}

/** The lists of furnishing that are connected to a book, in the order in which they were made. */
export function softConfigsForLayout({ vdId }: Pick<CanvasNode, 'vdId'>): SoftConfig[] {
  const { edges, incoming } = graphStore();
  const inputs = [...(incoming.get(vdId) ?? [])].flatMap((id) => edges.get(id) ?? []);
  const sources = new Set(inputs.flatMap(({ from, port }) => (port === 'soft' ? from : [])));
  return canvasNodes().flatMap((node) => (isSoftNode(node) && sources.has(node.vdId) ? node.vdSoft : []));
}

/** A list without pieces has a page, too, which says so. */
function softPages(kind: SoftPage['kind'], soft: SoftConfig, most: number): SoftPage[] {
  const pages = soft.items.length > 0 ? portionsOf(soft.items, most) : [[]];
  return pages.map((items, page) => ({ kind, soft, items, start: page * most }));
}
