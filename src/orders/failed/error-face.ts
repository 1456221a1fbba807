import type { Piece, Words } from '../../canvas/cards/pieces';
import { typeset } from '../../canvas/cards/typesetting';
import type { ErrorNode } from './error-node';

/** Below this size, a card has no room for everything. */
const SPACIOUS = { width: 300, height: 170 };

/** All that stands on the card of a picture that has not come. */
export function errorFace(card: ErrorNode): readonly Piece[] {
  const { width: all, height } = card.size();
  const isCompact = all < SPACIOUS.width || height < SPACIOUS.height;
  const x = isCompact ? 16 : 24;
  const line = { x, width: all - 2 * x, align: 'center' } as const;
  const titleY = x + (isCompact ? 21 : 27);
  const detailY = titleY + (isCompact ? 22 : 28);
  const detail: Words = {
    ...line,
    y: detailY,
    height: Math.max(34, height - detailY - x - (isCompact ? 0 : 20)),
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
  return [
    {
      ...line,
      align: undefined,
      y: x,
      height: 14,
      text: failedPlace(card),
      size: isCompact ? 10 : 11,
      isBold: true,
      tone: 'danger',
    },
    {
      ...line,
      y: titleY,
      height: 20,
      text: card.vdOrderId ? '这张已生成，还没有送到' : '这张没有生成出来',
      size: isCompact ? 15 : 18,
      isBold: true,
      tone: 'danger',
    },
    inMiddle(detail),
    ...(isCompact ? [] : [hint]),
  ];
}

/** Which picture of its batch it was. */
function failedPlace({ vdBatchIndex: index, vdBatchTotal: total, vdOrderId }: ErrorNode): string {
  const state = vdOrderId ? '等待取回' : '生成失败';
  return total > 1 ? `第 ${index + 1}/${total} 张 · ${state}` : state;
}

function inMiddle(words: Words): Words {
  const { y, height, size = 0, lineHeight = 1 } = words;
  return { ...words, y: y + Math.max(0, (height - typeset(words).length * size * lineHeight) / 2) };
}
