import type { Piece, Words } from '../../canvas/cards/pieces';
import { typeset } from '../../canvas/cards/typesetting';
import type { ErrorNode } from './error-node';

/** Below this size, a card has no room for everything. */
const SPACIOUS = { width: 300, height: 170 };

type Room = Omit<Words, 'text'>;

/** All that stands on the card of a picture that has not come. */
export function errorFace(card: ErrorNode): readonly Piece[] {
  const { width, height } = card.size();
  const { vdBatchIndex: index, vdBatchTotal: total, vdOrderId } = card;
  const isCompact = width < SPACIOUS.width || height < SPACIOUS.height;
  // As large as there is room for: most cards are read from afar.
  const letter = Math.round(Math.min(22, Math.max(12, Math.min(width / 18, height / 16))));
  const x = isCompact ? 16 : Math.round(letter * 1.8);
  const small = Math.round(letter * 0.8);
  const line = { x, width: width - 2 * x, align: 'center' } as const;
  // The corners are for the numbers that selected nodes have.
  const edge = { ...line, y: x, height: small, size: small };
  const place: Words[] =
    total > 1 ? [{ ...edge, text: `第 ${index + 1}/${total} 张`, isBold: true, tone: 'danger' }] : [];
  const next = vdOrderId ? '右键选「重试生成」取回' : '框选后可删除 · 调整引擎或模型后重试';
  const hint: Words[] = isCompact ? [] : [{ ...edge, y: height - x - small, text: next, tone: 'faint' }];
  const title: Words = {
    ...line,
    y: 0,
    height: Math.round(letter * 1.85),
    text: vdOrderId ? '这张已下单，还没有送到' : '这张没有生成出来',
    size: Math.round(letter * 1.35),
    isBold: true,
    tone: 'danger',
  };
  const top = x + place.length * 1.5 * small;
  const free = height - x - hint.length * 1.5 * small - top;
  const words = wordsOf(card, { ...line, y: 0, height: free - title.height, size: letter, lineHeight: 1.55 });
  return [...place, ...inMiddle([title, ...words], { top, free }), ...hint];
}

/** Why the picture has not come, and below that what to do, which a long reason leaves its room. */
function wordsOf({ vdError }: ErrorNode, room: Room): Words[] {
  const [reason = '', ...steps] = vdError.split('\n');
  const step = steps.map((text) => fitted({ ...room, text, tone: 'sub' }));
  const taken = step.reduce((sum, { height }) => sum + height, 0);
  return [fitted({ ...room, height: room.height - taken, text: reason }), ...step];
}

/** No higher than its lines, with a little room below them. */
function fitted(words: Words): Words {
  const { size = 0, lineHeight = 1 } = words;
  return { ...words, height: Math.round((typeset(words).length * lineHeight + 0.3) * size) };
}

/** One below the other, and together in the middle of the free room. */
function inMiddle(words: Words[], { top, free }: { top: number; free: number }): Words[] {
  const all = words.reduce((sum, { height }) => sum + height, 0);
  let below = top + Math.max(0, (free - all) / 2);
  return words.map((each) => {
    const y = below;
    below += each.height;
    return { ...each, y };
  });
}
