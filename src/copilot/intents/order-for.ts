import { isUnclear, type PictureAtHand, picturesMeant, resultsOfEach, type Unclear } from './choose-pictures';
import { namesSome, picturesNamed } from './pictures-named';
import { type Request, readRequest } from './read-request';
import { asksForSeveralStyles, wishesIn } from './wishes';

/** What a request has done, and with which pictures. */
export interface OrderFor<Picture> {
  request: Request;
  pictures: Picture[];
  /** How many results each of them is to have. */
  each: number;
}

const BY_HAND: Unclear = {
  error: '需要人工操作',
  text: '标记和局部重绘需要先指定区域，不能在未提供标记的情况下自动完成。请使用标记节点完成区域后再让我继续运行。',
};

const SEVERAL_STYLES: Unclear = {
  error: '风格不明确',
  text: '一次计划只做一种风格。请先说其中一种，完成后再出另一种。',
};

/**
 * What a request orders for the pictures at hand; `selectedIds` are the pictures selected on the canvas. Null when it
 * orders nothing: then nothing may be bought.
 */
export function orderFor<Picture extends PictureAtHand>(
  text: string,
  atHand: readonly Picture[],
  selectedIds: readonly string[],
): OrderFor<Picture> | Unclear | null {
  const request = readRequest(text);
  if (!request) return null;
  const { task, meant, refused, about } = request;
  if (task === 'mark') return BY_HAND;
  // A book can be made of furnishing lists alone.
  const needsNone = task === 'run' || task === 'continue' || (task === 'layout' && !atHand.length);
  if (needsNone) return { request, pictures: [], each: 1 };
  const rooms = atHand.map(({ room }) => room);
  const named = picturesNamed({ orders: request.clause, about, all: [...refused, ...meant] }, rooms);
  const chosen = picturesMeant(named, atHand, selectedIds);
  if (isUnclear(chosen)) return chosen;
  const { pictures } = chosen;
  if (task !== 'render') return { request, pictures, each: 1 };
  if (asksForSeveralStyles(meant) || wantsEachOtherwise(meant)) return SEVERAL_STYLES;
  const each = resultsOfEach(named, pictures.length);
  return typeof each === 'number' ? { request, pictures, each } : each;
}

/** `客厅奶油风，主卧侘寂`: one plan makes all alike. */
function wantsEachOtherwise(meant: readonly string[]): boolean {
  const wished = meant.filter(namesSome).flatMap((clause) => {
    const { scene, ...wishes } = wishesIn([clause]);
    const all = { ...wishes, ...scene };
    return Object.keys(all).length ? JSON.stringify(all) : [];
  });
  return new Set(wished).size > 1;
}
