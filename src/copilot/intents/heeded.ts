import type { Clause, Places } from './clause';
import { type OrderFor, type PictureAtHand, pickNamed } from './order-for';
import { names } from './read-request';

/**
 * What the user has said of which pictures are meant, or of how many, and what is not found again in an order; empty when all
 * is. However a sentence was read: nothing is chosen but by these words, and none of them is passed over.
 */
export function unheeded<Picture extends PictureAtHand>(
  { request, pictures, each }: OrderFor<Picture>,
  atHand: readonly Picture[],
): string {
  if (!pictures.length) return '';
  const isChosen = (picture: Picture) => pictures.includes(picture);
  const left = atHand.filter((picture) => !isChosen(picture));
  // What was counted before `不对` may no longer hold.
  const from = request.said.findLastIndex(({ signs }) => signs === '误');
  const parts = request.said.map((part, place) => ({
    ...part,
    isNow: place > from,
    not: groupOf(part, ['out'], atHand),
    own: groupOf(part, ['meant', 'out', 'fine'], atHand),
  }));
  const isNamed = ({ own }: (typeof parts)[number]) => own.length > 0;
  const chosen = parts.filter((part) => isNamed(part) && part.own.every(isChosen));
  const isOfNames = pictures.every((picture) => chosen.some(({ own }) => own.includes(picture)));
  const out = left.filter((picture) => parts.some(({ own }) => own.includes(picture)));
  // `这四张` can be those before one of them is left out.
  const chosenOrOut = [pictures.length, pictures.length + out.length];
  const amounts = [...chosenOrOut, left.length, atHand.length];
  const ofAll = parts.filter(
    (part) => part.isNow && !isNamed(part) && (/^[^余]*(?<!不)全/.test(part.signs) || hasMany(part)),
  );
  const lost = parts.find((part) => {
    const { signs, text, not, own, isNow, count, these, wanted } = part;
    // Which of several pictures are concepts, nobody knows.
    if (pictures.length > 1 && /(?:概念|意向|平面)图/.test(text)) return true;
    if (not.some(isChosen) || (own.some(isChosen) && !own.every(isChosen))) return true;
    if (!isNow) return false;
    const isOther = (number: number) => number > 0 && ![...amounts, own.length].includes(number);
    // `前两张不管它` speaks of two.
    if ((isNamed(part) ? !text.includes('它') : !isOfNames) && [count, ...these].some(isOther)) return true;
    if (request.task === 'render' && wanted > 0 && ![each, pictures.length, each * pictures.length].includes(wanted))
      return part === parts.findLast((other) => other.wanted > 0);
    if (/不全/.test(signs) && atHand.length > 1 && !left.length) return true;
    const isRest = /余/.test(signs) && !/留/.test(signs) && !/失败|没|缺|漏/.test(text);
    return isRest && atHand.length > 1 && !left.length;
  });
  if (lost || isOfNames) return lost?.text ?? '';
  // `都渲，餐厅再说` speaks of the one in another way than of all.
  const apart = chosen.find((part) => !ofAll.length || !request.orders.some(({ text }) => text === part.text));
  if (apart) return apart.text;
  const isToldApart = parts.some(({ signs, count }) => /[余选果]/.test(signs) || chosenOrOut.includes(count));
  return left.length > out.length && !isToldApart ? (ofAll[0]?.text ?? '') : '';
}

function hasMany({ count, these }: Clause): boolean {
  return count > 1 || these.includes(0);
}

function groupOf<Picture extends PictureAtHand>(
  part: Clause,
  kinds: readonly ('meant' | 'out' | 'fine')[],
  atHand: readonly Picture[],
): Picture[] {
  const places: Places[] = kinds.map((kind) => part[kind]).filter(names);
  return places.flatMap((each) => pickNamed(each, atHand, [part.text]));
}
