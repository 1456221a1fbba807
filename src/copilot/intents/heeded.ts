import type { Clause } from './clause';
import { type OrderFor, type PictureAtHand, pickNamed } from './order-for';
import { names } from './read-request';

/** A part of a sentence with the pictures that it names, and those among them that it leaves out. */
interface Part extends Clause {
  named: readonly PictureAtHand[];
  leftOut: readonly PictureAtHand[];
}

/**
 * The last look at an order before it is bought without a press: what the user has said of which pictures are meant, or of how
 * many, and what is not found again in it. Empty when all is. It goes by the words, and not by how the sentence was understood.
 */
export function unheeded<Picture extends PictureAtHand>(
  { request, pictures, each }: OrderFor<Picture>,
  atHand: readonly Picture[],
): string {
  if (!pictures.length) return '';
  const chosen: ReadonlySet<PictureAtHand> = new Set(pictures);
  const isChosen = (picture: PictureAtHand) => chosen.has(picture);
  const parts = request.said.map((part) => withPictures(part, atHand));
  const naming = parts.filter(({ named }) => named.length && named.every(isChosen));
  const isOfNames = pictures.every((picture) => naming.some(({ named }) => named.includes(picture)));
  const left = atHand.filter((picture) => !isChosen(picture));
  const out = left.filter((picture) => parts.some(({ named }) => named.includes(picture)));
  // `这四张` can be those before one of them is left out.
  const meant = [pictures.length, pictures.length + out.length];

  const isTorn = ({ named, leftOut }: Part) =>
    leftOut.some(isChosen) || (named.some(isChosen) && !named.every(isChosen));
  const isMiscounted = ({ named, text, count, these }: Part) => {
    const amounts = [0, -1, ...meant, left.length, atHand.length, named.length];
    // `前两张不管它` speaks of two.
    const isCounting = named.length ? !text.includes('它') : !isOfNames;
    return isCounting && [count, ...these].some((amount) => !amounts.includes(amount));
  };
  // `保留吊顶，其余渲成现代风` is of the rest of each room.
  const isOfRooms = atHand.length === 1 || parts.some(({ signs }) => /留/.test(signs));
  const isForSome = ({ signs }: Part) => /不全/.test(signs) || (/余/.test(signs) && !isOfRooms);
  // Which of several pictures are concepts, nobody knows.
  const isOfKind = ({ text }: Part) => pictures.length > 1 && /(?:概念|意向|平面)图/.test(text);

  // What was counted before `不对` may no longer hold.
  const now = parts.slice(parts.findLastIndex(({ signs }) => signs === '误') + 1);
  const wanted = now.findLast((part) => part.wanted > 0);
  const isOtherAmount = wanted && ![each, pictures.length, each * pictures.length].includes(wanted.wanted);
  const lost =
    parts.find((part) => isTorn(part) || isOfKind(part)) ??
    now.find((part) => isMiscounted(part) || (isForSome(part) && !left.length)) ??
    (request.task === 'render' && isOtherAmount ? wanted : undefined);
  if (lost || isOfNames) return lost?.text ?? '';

  const ofAll = now.find((part) => !part.named.length && isOfAll(part));
  // `都渲，餐厅再说` speaks of the one in another way than of all.
  const apart = naming.find((part) => !ofAll || !request.orders.some(({ text }) => text === part.text));
  const isPicked = parts.some(({ signs, count }) => /[余选果]/.test(signs) || meant.includes(count));
  return apart?.text ?? (left.length > out.length && !isPicked ? (ofAll?.text ?? '') : '');
}

function isOfAll({ signs, count, these }: Clause): boolean {
  return /^[^余]*(?<!不)全/.test(signs) || count > 1 || these.includes(0);
}

function withPictures(part: Clause, atHand: readonly PictureAtHand[]): Part {
  const [meant = [], leftOut = [], fine = []] = [part.meant, part.out, part.fine].map((places) =>
    names(places) ? pickNamed(places, atHand, [part.text]) : [],
  );
  return { ...part, named: [...meant, ...leftOut, ...fine], leftOut };
}
