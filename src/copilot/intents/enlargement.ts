import { NUMERAL, numberOf } from './numerals';

/** What a service can make of a picture: its shorter side gets 2048 or 4096 pixels. */
export type Enlarged = '2k' | '4k';

/** How much larger pictures are wanted: so many times, or of a size. */
type Enlargement = { factor: number } | { to: Enlarged };

const EDGES: readonly (readonly [Enlarged, number])[] = [
  ['2k', 2048],
  ['4k', 4096],
];

/** A picture that misses its size by less is not bought once more. */
const NEAR = 0.9;

export function enlargementIn(text: string): Enlargement {
  const factor = new RegExp(`(${NUMERAL})(?:倍|x(?![a-z]))`).exec(text)?.[1];
  if (factor) return { factor: numberOf(factor) };
  const size = /([248四八两二])k/i.exec(text)?.[1];
  if (!size) return { factor: 2 };
  return { to: '2两二'.includes(size) ? '2k' : '4k' };
}

/** To what a picture is enlarged, by its shorter side in pixels; null when it is as large as a service can make it. */
export function enlargedFrom(side: number, wanted: Enlargement): Enlarged | null {
  const larger = EDGES.filter(([, edge]) => edge * NEAR > side);
  if ('to' in wanted) return larger.find(([size]) => size === wanted.to)?.[0] ?? null;
  const enough = larger.find(([, edge]) => edge >= side * wanted.factor * NEAR);
  return (enough ?? larger.at(-1))?.[0] ?? null;
}
