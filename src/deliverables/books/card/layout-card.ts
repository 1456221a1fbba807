/*
 * Builds the canvas card of a book, draws its face and turns its pages. The card holds the book
 * and the page asked for; rebuildLayoutNode fills both from a record, and describeLayout writes
 * them back. The face takes its page and page count from shownPage. A press on a button goes
 * through showPage, which stores the page, tells of it within the redraw, and then ends the
 * change.
 */
import { buildCard, cardRecord } from '../../../canvas/cards/card';
import { cardFooter, cardHead, type Piece } from '../../../canvas/cards/pieces';
import { amount } from '../../../canvas/cards/record-fields';
import { keepStored } from '../../../canvas/cards/stored-record';
import { afterMutation } from '../../../canvas/stage/after-mutation';
import { NODE_CARD_H } from '../../../canvas/stage/constants';
import { workOn } from '../../../canvas/stage/node-work/node-work';
import { redrawAround } from '../../../canvas/stage/scene/redrawing-nodes';
import { putPicture } from '../../../canvas/stage/textures/card-pictures';
import { grownBox } from '../../../canvas/stage/view/boxes';
import type { NodeRecord } from '../../../contract/canvas-state';
import { clamp } from '../../../contract/numbers';
import { clonePlain } from '../../../contract/plain';
import { DESIGN_MODE_VISUAL, type DesignMode } from '../../../generation/recipes/design-modes';
import type { IconName } from '../../../shell/icons';
import { joined } from '../../../shell/texts';
import { type LayoutAspect, storedLayoutConfig } from '../config/layout-config';
import { layoutStyleMeta } from '../config/styles';
import { hasPageCopy, withKnownWords } from '../plan/page-copy';
import { layoutMediaPages, layoutPageDimensions } from '../plan/page-plan';
import { LAYOUT_W, type LayoutNode } from './layout-node';
import { bookHasChanged, shownPage } from './shown-page';

/** Where the card shows a page. */
export const PAGE_PLACE = { x: 12, y: 54, width: LAYOUT_W - 24, height: NODE_CARD_H - 54 - 42 };
/** All words at the foot stand on the line of the buttons. */
const FOOT = NODE_CARD_H - 27;

/** Puts a book on the canvas, whether it is new or stored. */
export function rebuildLayoutNode(record: NodeRecord): LayoutNode {
  const card: LayoutNode = buildCard(record, {
    width: LAYOUT_W,
    fields: {
      vdLayout: withKnownWords(storedLayoutConfig(record.layout)),
      vdLayoutDesiredPage: Math.round(amount(record.page) ?? 0),
    },
    face,
  });
  // With 'contain' the whole page fits into this place. paperUnder works out the same rectangle by
  // itself, so both have to keep to PAGE_PLACE and to this way of fitting.
  putPicture(card, { ...PAGE_PLACE, fit: 'contain', shows: () => ({ src: '', nodeId: card.vdId }) });
  // Described once the stored book has been read into the fields, just as the kind's write
  // describes it later, so that the two can be compared.
  keepStored(card, record, describeLayout(card));
  return card;
}

/**
 * Page 0 is left out, as rebuildLayoutNode reads a missing page as 0. The book goes in as a clone,
 * so that the record does not share it with the card.
 */
export function describeLayout(card: LayoutNode): NodeRecord {
  const { vdLayout, vdLayoutDesiredPage: page } = card;
  return {
    ...cardRecord(card),
    w: LAYOUT_W,
    h: NODE_CARD_H,
    layout: clonePlain(vdLayout),
    ...(page > 0 && { page }),
  };
}

/** Turns a card's page by one; the last one stays where it is. This is no undo step. */
function changeLayoutPreviewPage(card: LayoutNode, step: -1 | 1): void {
  // Counts from the page shown, not the one asked for: if 7 is stored and the book has 3 pages, 2
  // is shown, and a step back leads to 1.
  const { page, pages } = shownPage(card);
  showPage(card, clamp(page + step, 0, pages - 1));
}

/** Has a card show a page, from 0. */
export function showPage(card: LayoutNode, page: number): void {
  // An unchanged page causes neither a redraw nor a mutation. The number is stored as given, so a
  // caller that computes it has to keep it in range.
  if (page === card.vdLayoutDesiredPage) return;
  redrawAround([card], () => {
    card.vdLayoutDesiredPage = page;
    bookHasChanged();
  });
  afterMutation(undefined, [card]);
}

/** What a book is called where it has no title. */
export function bookName(mode: DesignMode): string {
  return mode === DESIGN_MODE_VISUAL ? '视觉平面排版' : '版式输出';
}

function face(card: LayoutNode): Piece[] {
  const { vdLayout: layout } = card;
  const { page, pages } = shownPage(card);
  // A title of nothing but spaces gives way to bookName. Pages count from 0 inside and from 1 for
  // the reader: page 0 of 5 reads "1 / 5".
  return [
    ...cardHead({
      title: layout.title.trim() || bookName(layout.designMode),
      detail: summaryOf(card),
      icon: 'layout',
      width: LAYOUT_W - 48 - 12,
    }),
    ...paperUnder(layout.aspect),
    { ...cardFooter(workOn(card)?.words ?? '双击编辑', 230), y: FOOT },
    ...(pages > 1 ? pageButtons(card, `${page + 1} / ${pages}`) : []),
  ];
}

function summaryOf(card: LayoutNode): string {
  // The concept is mentioned only while no page has words: with 3 written pages the line says "图文
  // 3 页", whether there is a concept or not.
  const { layout, softs } = shownPage(card).book;
  const written = layoutMediaPages(layout).filter((page) => hasPageCopy(layout, page)).length;
  return joined(
    layoutStyleMeta(layout).label,
    `${layout.items.length} 张`,
    softs.length > 0 && `软装 ${softs.length} 组`,
    written > 0 ? `图文 ${written} 页` : !!layout.concept.trim() && '已生成概念',
  );
}

/** Makes a page stand out from the card, however light either of them is. */
function paperUnder(aspect: LayoutAspect): Piece[] {
  const { w, h } = layoutPageDimensions(aspect);
  // The smaller ratio makes the page fit both ways. Where the width decides, the paper is 396
  // wide, and the spare height is halved above and below it.
  const scale = Math.min(PAGE_PLACE.width / w, PAGE_PLACE.height / h);
  const [width, height] = [w * scale, h * scale];
  const paper = {
    x: PAGE_PLACE.x + (PAGE_PLACE.width - width) / 2,
    y: PAGE_PLACE.y + (PAGE_PLACE.height - height) / 2,
    width,
    height,
  };
  return [
    { ...grownBox(paper, 3), y: paper.y - 1, radius: 5, fill: 'rgba(0, 0, 0, 0.05)' },
    { ...grownBox(paper, 1), radius: 2, fill: 'line' },
  ];
}

function pageButtons(card: LayoutNode, place: string): Piece[] {
  // The counter ends at 336; the buttons take 346 to 374 and 380 to 408, which is also where
  // PAGE_PLACE ends.
  const counter = { x: LAYOUT_W - 172, y: FOOT, width: 88, height: 13 };
  const button = (x: number, icon: IconName, step: -1 | 1): Piece[] => [
    {
      x,
      y: NODE_CARD_H - 34,
      width: 28,
      height: 24,
      radius: 6,
      fill: 'raised',
      stroke: 'line',
      press: () => changeLayoutPreviewPage(card, step),
    },
    { x: x + 8, y: NODE_CARD_H - 28, width: 12, height: 12, icon, tone: 'sub' },
  ];
  return [
    { ...counter, text: place, tone: 'faint', align: 'right' },
    ...button(LAYOUT_W - 74, 'chevronLeft', -1),
    ...button(LAYOUT_W - 40, 'chevronRight', 1),
  ];
}
