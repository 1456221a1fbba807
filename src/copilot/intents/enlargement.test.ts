/*
 * Feeds each request's wording through parsing and size choice together, so a row fails if either
 * changes.
 */
import { expect, test } from 'vitest';
import { enlargedFrom, enlargementIn } from './enlargement';

// Doubling 1500 needs an edge of at least 2700 after the 0.9 tolerance, so 2k falls short.
test.each([
  ['放大2倍', 1024, '2k'],
  ['放大2倍', 2048, '4k'],
  ['放大四倍', 1024, '4k'],
  // It gets as large as it can.
  ['放大4倍', 2000, '4k'],
  ['放大2倍', 4096, null],
  ['放大到4K', 1080, '4k'],
  ['放大到4K', 4000, null],
  ['放大到2K', 2304, null],
  ['高清放大', 1500, '4k'],
])('%s, of a picture whose shorter side has %d pixels: %s', (request, side, size) => {
  expect(enlargedFrom(side, enlargementIn(request))).toBe(size);
});
