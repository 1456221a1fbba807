import { isUnclear, resultsOfEach, type Unclear } from './choose-pictures';
import { type NamedPictures, namesSome } from './pictures-named';
import type { Request } from './read-request';
import { asksForSeveralStyles, wishesIn } from './wishes';

/** The pictures that are meant by a request, or by a part of it. */
interface Found {
  named: NamedPictures;
  pictures: readonly unknown[];
}

/** A part that names some of the pictures, with how many results each of them is to have by it, and how they are to look. */
interface Part extends Found {
  clause: string;
  each: number | Unclear;
  wishes: string;
}

const SEVERAL_STYLES: Unclear = {
  error: '风格不明确',
  text: '一次计划只做一种风格。请先说其中一种，完成后再出另一种。',
};

const UNEVEN: Unclear = {
  error: '张数不明确',
  text: '一次计划里，每张图片出同样多的张数。请先说其中一部分，完成后再出其余的。',
};

/**
 * How many results each of the pictures is to have that were `found`. One plan makes as many of each, and all alike: where some
 * are to be made otherwise, the user is asked. `read` finds the pictures that a single part means.
 */
export function resultsOfAll(
  { meant, about }: Request,
  found: Found,
  read: (clause: string) => Found | Unclear,
): number | Unclear {
  const parts = about.filter(namesSome).flatMap((clause): Part[] => {
    const part = read(clause);
    if (isUnclear(part)) return [];
    return [{ ...part, clause, each: resultsOfEach(part.named, part.pictures.length), wishes: wishesOf(clause) }];
  });
  const isOfSome = namesAllBesides(about);
  if (asksForSeveralStyles(meant) || wantsEachOtherwise(parts, found, isOfSome)) return SEVERAL_STYLES;
  if (!parts.some(({ named }) => named.wanted > 0)) return resultsOfEach(found.named, found.pictures.length);
  if (isOfSome) return UNEVEN;
  return parts.length > 1 ? amountOf(parts) : resultsOfEach(found.named, found.pictures.length);
}

/** `全部渲染，客厅多出两张` wants something else of some. Once some are named, `都` means those. */
function namesAllBesides(about: readonly string[]): boolean {
  const firstNaming = about.findIndex(namesSome);
  return about.some(
    (clause, place) => !namesSome(clause) && (place < firstNaming ? /全部|所有|都/ : /全部|所有/).test(clause),
  );
}

/** `客厅两版，厨房一版`. */
function amountOf(parts: readonly Part[]): number | Unclear {
  const amounts = parts.map(({ each }) => each);
  const [first = 1] = amounts;
  return amounts.find((each) => typeof each !== 'number') ?? (new Set(amounts).size > 1 ? UNEVEN : first);
}

/** `客厅奶油风，主卧侘寂`, or `渲染客厅和主卧，主卧要夜景`. */
function wantsEachOtherwise(parts: readonly Part[], { pictures }: Found, isOfSome: boolean): boolean {
  const wished = parts.filter(({ wishes }) => wishes);
  const areAlike = parts.some(({ clause }) => /[也都]|一样|同样|一起/.test(clause));
  const covered = new Set(wished.flatMap((part) => part.pictures));
  const isOfPart = isOfSome || (covered.size < pictures.length && !areAlike);
  return new Set(wished.map(({ wishes }) => wishes)).size > 1 || (wished.length > 0 && isOfPart);
}

/** As a text, to be compared; empty when nothing is wished. */
function wishesOf(clause: string): string {
  const { scene, ...wishes } = wishesIn([clause]);
  const all = { ...wishes, ...scene };
  return Object.keys(all).length ? JSON.stringify(all) : '';
}
