/*
 * Checks that `fmtDate` pads to two digits and counts months from one.
 */
import { expect, test } from 'vitest';
import { fmtDate } from './texts';

test('a date shows month and day with two digits', () => {
  expect(fmtDate(new Date(2026, 2, 5, 23, 59).getTime())).toBe('2026/03/05');
});
