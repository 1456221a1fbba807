import type { Piece, Words } from '../../canvas/cards/pieces';
import { typeset } from '../../canvas/cards/typesetting';
import type { ErrorNode } from './error-node';

/** Below this size, a card has no room for everything. */
const SPACIOUS = { width: 300, height: 170 };
/** Between what has happened and why. */
const GAP = 6;

/** All that stands on the card of a picture that has not come. */
export function errorFace(card: ErrorNode): readonly Piece[] {
  const { width: all, height } = card.size();
  const isCompact = all < SPACIOUS.width || height < SPACIOUS.height;
  const x = isCompact ? 16 : 24;
  const line = { x, width: all - 2 * x, align: 'center' } as const;
  const top = x + 14 + (isCompact ? 4 : 10);
  const bottom = height - x - (isCompact ? 0 : 20);
  const title: Words = {
    ...line,
    y: top,
    height: isCompact ? 20 : 24,
    text: card.vdOrderId ? '这张已下单，还没有送到' : '这张没有生成出来',
    size: isCompact ? 15 : 18,
    isBold: true,
    tone: 'danger',
  };
  const reason: Words = {
    ...line,
    y: top,
    height: Math.max(34, bottom - top - title.height - GAP),
    text: card.vdError,
    size: isCompact ? 12 : 13,
    lineHeight: 1.55,
    tone: 'sub',
  };
  const hint: Piece = {
    ...line,
    y: height - x - 14,
    height: 14,
    text: card.vdOrderId ? '右键选「重试生成」取回' : '框选后可删除 · 调整引擎或模型后重试',
    tone: 'faint',
  };
  return [...failedPlace(card, x), ...inMiddle([title, reason], { top, bottom }), ...(isCompact ? [] : [hint])];
}

/** Which picture of its batch it was. */
function failedPlace({ vdBatchIndex: index, vdBatchTotal: total }: ErrorNode, edge: number): readonly Piece[] {
  if (total < 2) return [];
  const text = `第 ${index + 1}/${total} 张`;
  return [{ x: edge, y: edge, width: 120, height: 14, text, size: 11, isBold: true, tone: 'danger' }];
}

/** One below the other, and together in the middle of the card. */
function inMiddle([title, reason]: [Words, Words], { top, bottom }: { top: number; bottom: number }): readonly Words[] {
  const { size = 0, lineHeight = 1 } = reason;
  const height = title.height + GAP + typeset(reason).length * size * lineHeight;
  const y = top + Math.max(0, (bottom - top - height) / 2);
  return [
    { ...title, y },
    { ...reason, y: y + title.height + GAP },
  ];
}
