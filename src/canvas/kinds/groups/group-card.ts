/*
 * Turns a stored record into the card that takes the place of several nodes, and such a card back
 * into a record. Stored fields pass through readers before they reach the card, so what is drawn
 * comes from the checked values. The face is made from the card's fields, and the thumbnail is put
 * on separately, in the area that the face leaves for it. The button on the face opens the card
 * through its node kind.
 */
import type { NodeRecord } from '../../../contract/canvas-state';
import { buildCard, cardRecord } from '../../cards/card';
import { cardFooter, type Piece, SMALL_TEXT } from '../../cards/pieces';
import { amount, filled, text } from '../../cards/record-fields';
import { keepStored } from '../../cards/stored-record';
import { COLLAPSED_H, COLLAPSED_W, SELECT_BLUE } from '../../stage/constants';
import { nodeKind } from '../../stage/node-kinds';
import { putPicture } from '../../stage/textures/card-pictures';
import { coverTransform, edgesOf, type GroupNode, homeOf, templateOf } from './group-node';

/** Where the picture of one of the members is. */
export const PREVIEW = { x: 16, y: 58, width: 288, height: 280 };
/**
 * It ends where the preview does: 252 + 52 = 16 + 288 = 304.
 */
const BUTTON = { x: 252, y: 372, width: 52, height: 26 };

/** Makes the card of a group, and puts it on the canvas. */
export function rebuildCollapsedNode(record: NodeRecord): GroupNode {
  const template = templateOf(record.template);
  // Where the stored count is missing or 0, the number of valid members counts: templateOf has
  // already dropped entries without an id or a type.
  const card = buildCard(record, {
    width: COLLAPSED_W,
    height: COLLAPSED_H,
    fields: {
      vdCollapsedTemplate: template,
      vdCollapsedBoundaryEdges: edgesOf(record.boundaryEdges),
      vdCollapsedThumb: text(record.thumb) ?? '',
      vdCollapsedCount: amount(record.count) || template.nodes.length,
      vdCollapsedAnchor: text(record.anchor) ?? '',
      vdCollapsedHome: homeOf(record.home),
      vdRoom: text(record.room),
    },
    face,
  });
  // The card is read anew at each call, so a thumb or a template that rewriteMembers has replaced
  // since then is what this answers.
  const shows = () => ({ src: card.vdCollapsedThumb, turned: coverTransform(card) });
  if (card.vdCollapsedThumb) putPicture(card, { ...PREVIEW, fit: 'cover', cornerRadius: 8, shows });
  keepStored(card, record, describeGroup(card));
  return card;
}

/** Its record. */
export function describeGroup(card: GroupNode): NodeRecord {
  return {
    ...cardRecord(card),
    w: COLLAPSED_W,
    h: COLLAPSED_H,
    template: card.vdCollapsedTemplate,
    ...filled({
      boundaryEdges: card.vdCollapsedBoundaryEdges.length && card.vdCollapsedBoundaryEdges,
      thumb: card.vdCollapsedThumb,
      count: card.vdCollapsedCount,
      anchor: card.vdCollapsedAnchor,
      home: card.vdCollapsedHome,
      room: card.vdRoom,
    }),
  };
}

/**
 * Texts are centred by hand: the hint at 58 + (280 - 13) / 2, about 191, and the label of the
 * button at 372 + (26 - 12) / 2 = 379.
 */
function face(card: GroupNode): Piece[] {
  const sheet = { width: 24, height: 18, radius: 5, stroke: SELECT_BLUE, strokeWidth: 1.5 } as const;
  const hint: Piece = { ...PREVIEW, y: 191, height: 13, text: '合并预览', tone: 'faint', align: 'center' };
  return [
    { x: 16, y: 15, ...sheet },
    { x: 22, y: 21, ...sheet },
    { x: 54, y: 12, width: 250, height: 18, text: '合并节点', size: 13, isBold: true },
    { x: 54, y: 32, width: 250, height: 14, text: `${card.vdCollapsedCount} 个节点 · 双击展开`, tone: 'sub' },
    { ...PREVIEW, radius: 8, fill: 'raised' },
    ...(card.vdCollapsedThumb ? [] : [hint]),
    cardFooter('合并的工作流，展开后恢复原节点与连线', 228),
    { ...BUTTON, radius: 8, fill: SELECT_BLUE, press: () => nodeKind(card.vdType)?.open?.(card) },
    {
      ...BUTTON,
      y: 379,
      height: 12,
      text: '展开',
      size: SMALL_TEXT + 0.5,
      isBold: true,
      tone: '#ffffff',
      align: 'center',
    },
  ];
}
