import { isUnclear, type PictureAtHand, picturesMeant, type Unclear } from './choose-pictures';
import { picturesNamed } from './pictures-named';
import { type Request, readRequest } from './read-request';
import { resultsOfAll } from './results-of-all';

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
  const all = [...refused, ...meant];
  const read = (orders: string, parts: readonly string[]) => {
    const named = picturesNamed({ orders, about: parts, all }, rooms);
    const chosen = picturesMeant(named, atHand, selectedIds);
    return isUnclear(chosen) ? chosen : { named, pictures: chosen.pictures };
  };
  const found = read(request.clause, about);
  if (isUnclear(found)) return found;
  const { pictures } = found;
  if (task !== 'render') return { request, pictures, each: 1 };
  const each = resultsOfAll(request, found, (clause) => read(clause, [clause]));
  return typeof each === 'number' ? { request, pictures, each } : each;
}
