import { expect, test } from 'vitest';
import { openTestCanvas, putCard } from '../../canvas/stage/test-canvas';
import { resultPlaces } from './result-places';

openTestCanvas();

test('on a full canvas, results that have no room together come near by themselves', () => {
  const generator = putCard('generator', 0, 0, 300, 400);
  // Between the rows of the board, there is room for a row of results.
  for (let row = -10; row < 10; row += 1) putCard(`row ${row}`, -20_000, 450 + row * 850, 40_000, 350);
  const places = resultPlaces(generator, 4, { width: 400, height: 400 });
  const far = places.map(({ x, y }) => Math.hypot(x - 400, y));
  expect(Math.max(...far)).toBeLessThan(3000);
});
