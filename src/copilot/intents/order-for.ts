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

const UNEVEN: Unclear = {
  error: '张数不明确',
  text: '一次计划里，每张图片出同样多的张数。请先说其中一部分，完成后再出其余的。',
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
  const named = picturesNamed({ orders: request.clause, about, all }, rooms);
  const chosen = picturesMeant(named, atHand, selectedIds);
  if (isUnclear(chosen)) return chosen;
  const { pictures } = chosen;
  if (task !== 'render') return { request, pictures, each: 1 };
  const parts = about.filter(namesSome).flatMap((clause): Part<Picture>[] => {
    const own = picturesNamed({ orders: clause, about: [clause], all }, rooms);
    const named = picturesMeant(own, atHand, selectedIds);
    if (isUnclear(named)) return [];
    return [{ clause, pictures: named.pictures, wanted: own.wanted, each: resultsOfEach(own, named.pictures.length) }];
  });
  if (asksForSeveralStyles(meant) || wantsEachOtherwise(parts, about, pictures)) return SEVERAL_STYLES;
  const isSaidApart = parts.length > 1 && parts.some(({ wanted }) => wanted > 0);
  const each = isSaidApart ? amountOf(parts) : resultsOfEach(named, pictures.length);
  return typeof each === 'number' ? { request, pictures, each } : each;
}

/** A part of a request that names some of the pictures, and how many results each of these is to have by it. */
interface Part<Picture> {
  clause: string;
  pictures: readonly Picture[];
  wanted: number;
  each: number | Unclear;
}

/** `客厅两版，厨房一版`: one plan makes as many of each. */
function amountOf(parts: readonly Part<unknown>[]): number | Unclear {
  const amounts = parts.map(({ each }) => each);
  const [first = 1] = amounts;
  return amounts.find((each) => typeof each !== 'number') ?? (new Set(amounts).size > 1 ? UNEVEN : first);
}

/** `客厅奶油风，主卧侘寂`, or `渲染客厅和主卧，主卧要夜景`: one plan makes all alike. */
function wantsEachOtherwise(
  parts: readonly Part<unknown>[],
  about: readonly string[],
  pictures: readonly unknown[],
): boolean {
  const wished = parts.flatMap(({ clause, ...part }) => {
    const { scene, ...wishes } = wishesIn([clause]);
    const all = { ...wishes, ...scene };
    return Object.keys(all).length ? { ...part, all: JSON.stringify(all) } : [];
  });
  if (!wished.length) return false;
  const isOfAll = about.some((clause) => /全部|所有|都/.test(clause) && !namesSome(clause));
  const areAlike = about.some((clause) => /[也都]|一样|同样|一起/.test(clause) && namesSome(clause));
  const covered = new Set(wished.flatMap((part) => part.pictures));
  return new Set(wished.map(({ all }) => all)).size > 1 || isOfAll || (covered.size < pictures.length && !areAlike);
}
