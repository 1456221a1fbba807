/*
 * Checks the texts that the version history shows for sizes and times, at the borders where the
 * format changes.
 */
import { expect, test } from 'vitest';
import { formatVersionBytes, formatVersionTime } from './format';

// 1536 / 1024 is 1.5 and keeps a decimal below 10 KB; 20480 gives 20 without one.
test.each([
  [Number.NaN, '0 B'],
  [-5, '0 B'],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [20_480, '20 KB'],
  [3_145_728, '3.00 MB'],
])('%d bytes are shown as %s', (bytes, text) => {
  expect(formatVersionBytes(bytes)).toBe(text);
});

test('a time is shown to the minute, with the year when it is another, and none as dashes', () => {
  // Taken from the clock, so that both cases hold in any year.
  const year = new Date().getFullYear();
  expect(formatVersionTime(new Date(year, 2, 5, 9, 7, 2).getTime())).toBe('03/05 09:07');
  expect(formatVersionTime(new Date(year - 1, 2, 5, 9, 7).getTime())).toBe(`${year - 1}/03/05 09:07`);
  for (const time of [0, Number.NaN, Number.POSITIVE_INFINITY]) expect(formatVersionTime(time)).toBe('--');
});
