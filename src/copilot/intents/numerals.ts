/** A number as it is written in sentences: `12` or `十二`. */
export const NUMERAL = '(?:\\d+|[一二两三四五六七八九十]+)';

const DIGITS = '零一二三四五六七八九';

/** The number that a numeral stands for, up to ninety-nine in characters. */
export function numberOf(numeral: string): number {
  if (/^\d+$/.test(numeral)) return Number(numeral);
  const [tens, ones] = numeral.replace('两', '二').split('十');
  if (ones === undefined) return digit(numeral.replace('两', '二'));
  return (tens ? digit(tens) : 1) * 10 + (ones ? digit(ones) : 0);
}

function digit(character: string): number {
  return Math.max(0, DIGITS.indexOf(character[0] ?? ''));
}
