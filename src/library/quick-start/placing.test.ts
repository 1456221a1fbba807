/*
 * Checks where the quick start's card lands for targets that leave room on different sides, or
 * none, in a window of fixed size.
 */
import { expect, test } from 'vitest';
import { cardPlace } from './placing';

const CARD = { width: 340, height: 220 };
const WINDOW = { width: 1400, height: 900 };

const box = (left: number, top: number, width: number, height: number) =>
  ({ left, top, width, height, right: left + width, bottom: top + height }) as DOMRect;

// Clamping keeps left within 12 to 1048 and top within 54 to 644. In the fifth case right and left
// both cover 32 × 220 = 7040 pixels, and the right wins as the first.
test.each([
  ['on its right', box(100, 200, 60, 300), { left: 178, top: 200 }],
  ['on its left, near the right edge', box(1200, 200, 150, 300), { left: 842, top: 200 }],
  ['below what is as wide as the window', box(0, 100, 1400, 300), { left: 12, top: 416 }],
  ['above it where there is no room below', box(0, 500, 1400, 300), { left: 12, top: 264 }],
  ['where it covers least of what leaves no room', box(320, 100, 760, 760), { left: 1048, top: 100 }],
  ['in the lower left corner without one', null, { left: 24, top: 628 }],
  ['whole in the window', box(100, 880, 60, 40), { left: 178, top: 644 }],
])('the card stands %s', (_where, target, place) => {
  expect(cardPlace(CARD, target, WINDOW)).toEqual(place);
});
