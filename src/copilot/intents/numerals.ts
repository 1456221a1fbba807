/** A number as it is written in sentences: `12` or `十二`. */
export const NUMERAL = '(?:\\d+|[一二两三四五六七八九十百千]+)';

const DIGITS = '零一二三四五六七八九';
const UNITS: Record<string, number> = { 十: 10, 百: 100, 千: 1000 };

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
