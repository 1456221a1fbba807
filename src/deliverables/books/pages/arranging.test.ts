import { expect, test } from 'vitest';
import { arrangePictures } from './arranging';

test('pictures beside each other begin on the same line, even where they would be a little larger otherwise', () => {
  const space = { width: 1100, height: 1200, gap: 12, strip: 34, isAlone: true };
  const { boxes } = arrangePictures([1.5, 1.5, 1.5, 1.5, 1.5, 1.78], space);
  const tops = boxes.map(({ y }) => Math.round(y));
  expect(tops.slice(0, 2)).toEqual([0, 0]);
  expect([tops[2], tops[4]]).toEqual([tops[3], tops[5]]);
});
