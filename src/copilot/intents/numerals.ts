/** A number as it is written in sentences: `12` or `十二`. */
export const NUMERAL = '(?:\\d+|[一二两三四五六七八九十百千]+)';

const DIGITS = '零一二三四五六七八九';
const UNITS: Record<string, number> = { 十: 10, 百: 100, 千: 1000 };

/** There are fewer pictures than that. */
const MOST = 99;

/** The number that a numeral stands for; the smaller one for `两三`. */
export function numberOf(numeral: string): number {
  if (/^\d+$/.test(numeral)) return Number(numeral);
  let [sum, digit] = [0, 0];
  for (const character of numeral.replaceAll('两', '二')) {
    const unit = UNITS[character];
    if (unit) [sum, digit] = [sum + (digit || 1) * unit, 0];
    else digit ||= Math.max(0, DIGITS.indexOf(character));
  }
  return sum + digit;
}

/** The first number in a text; 0 without one. */
export function numberIn(text: string): number {
  return numberOf(new RegExp(NUMERAL).exec(text)?.[0] ?? '0');
}

/** `第1、3、5张`, `图2到4`, `前三张`, and from the end `倒数第二张`: the places that are named, from 1, or from -1 for the last one. It is 0 where that is left open. */
export function placesIn(text: string): number[] {
  if (/[几半]|^[左右上下中奇偶]/.test(text)) return [0];
  const number = Math.min(numberIn(text) || 1, MOST);
  const count = numberIn(text.replace(/^.*[到至~-]/, '')) || 1;
  if (/^倒数第/.test(text)) return [-number];
  if (/^[前头]/.test(text)) return Array.from({ length: Math.min(count, MOST) }, (_, place) => place + 1);
  if (/^(?:后|最[后末]|末尾|倒数)/.test(text)) return Array.from({ length: number }, (_, place) => place - number);
  const found: number[] = [];
  // `一二四` are three numbers.
  const apart = text.replace(/(?<=[一二三四五六七八九])(?=[一二三四五六七八九])/g, '、');
  for (const [, range, numeral = ''] of apart.matchAll(new RegExp(`([到至~-]?)[第图]?(${NUMERAL})`, 'g'))) {
    const last = numberOf(numeral);
    const from = range && last <= MOST ? (found.at(-1) ?? last) + 1 : last;
    for (let each = from; each <= last; each += 1) found.push(each);
  }
  return found;
}
