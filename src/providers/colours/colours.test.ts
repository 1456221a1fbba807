/*
 * Checks the colour functions on pictures of one to four pixels written out as red, green, blue
 * and alpha, without decoding any image. It covers the way into the Lab space and back, the
 * summary in words, palette matching and tinting. Several pixels have a low alpha, to pin down
 * which ones are counted and which are changed.
 */
import { expect, test } from 'vitest';
import { labStats, labToRgb, rgbToLab } from './lab';
import { matchPalettePixels, tintPixels } from './palette';
import { summarizePixels } from './summary';

const WARM = [200, 150, 100, 255];
const COLD = [40, 60, 90, 255];
const pixels = (...values: number[][]) => Uint8ClampedArray.from(values.flat());
/**
 * Lays the pixels out as a single row, so the width is their number.
 */
const summary = (...values: number[][]) => summarizePixels(pixels(...values), values.length, 1);
const rounded = (values: number[]) => values.map((value) => Number(value.toFixed(3)));

test('colours go into the Lab space and come back', () => {
  // White misses zero on the last two axes by a hair because the matrix coefficients are rounded.
  expect(rounded(rgbToLab(255, 255, 255))).toEqual([100, 0.005, -0.01]);
  expect(rounded(rgbToLab(255, 0, 0))).toEqual([53.233, 80.109, 67.22]);
  for (const colour of [WARM, COLD, [255, 0, 0], [3, 3, 3]] as Array<[number, number, number]>) {
    const back = labToRgb(...rgbToLab(colour[0], colour[1], colour[2]));
    expect(back.map(Math.round)).toEqual(colour.slice(0, 3));
  }
});

// In the third case the pixel with alpha 31 is left out: the mean red is (200 + 40 + 40) / 3,
// about 93, which is 5d. The last case shows that cooling can be true while the words still call
// the picture neutral.
test.each([
  [[[255, 255, 255, 255]], '主色#ffffff；平均色#ffffff；阴影#000000；中间调#000000；高光#ffffff；整体中性', false],
  [[WARM, COLD], '主色#c89664、#283c5a；平均色#78695f；阴影#283c5a；中间调#c89664；高光#000000；整体偏暖', false],
  [
    [WARM, COLD, COLD, [9, 9, 9, 31]],
    '主色#283c5a、#c89664；平均色#5d5a5d；阴影#283c5a；中间调#c89664；高光#000000；整体中性',
    false,
  ],
  [[[100, 100, 109, 255]], '主色#64646d；平均色#64646d；阴影#000000；中间调#64646d；高光#000000；整体中性', true],
])('the summary of %j', (picture, words, cooling) => {
  expect(summary(...picture)).toMatchObject({ summary: words, cooling });
});

test('what is no picture has no summary', () => {
  // One pixel of data cannot fill a width of two.
  expect(() => summarizePixels(pixels(WARM), 2, 1)).toThrow('参考图像素数据不可用');
  expect(() => summary([200, 0, 0, 31])).toThrow('参考图没有有效像素');
  expect(labStats(pixels([200, 0, 0, 31]))).toEqual(Array(3).fill({ mean: 0, deviation: 0 }));
});

test('a picture takes over the colours of another', () => {
  // The third pixel is too transparent to count, and must come out unchanged.
  const source = pixels([100, 100, 100, 255], [140, 140, 140, 255], [120, 120, 120, 20]);
  const to = labStats(pixels(WARM, [180, 130, 90, 255]));
  const from = labStats(source);
  expect([...matchPalettePixels(source, from, to, 0)]).toEqual([...source]);
  const full = matchPalettePixels(source, from, to, 1);
  const [matched] = [labStats(full)];
  // Scaling happens around the mean, so the means must meet even where the spread is limited. With
  // 0 digits, a difference below 0.5 passes.
  for (const [axis, { mean }] of to.entries()) expect(matched[axis]?.mean).toBeCloseTo(mean, 0);
  expect([...full.slice(8)]).toEqual([120, 120, 120, 20]);
  const half = labStats(matchPalettePixels(source, from, to, 0.5))[0].mean;
  expect(half).toBeCloseTo((from[0].mean + to[0].mean) / 2, 0);
});

test('a tint moves the whole picture, edges included', () => {
  // Only the first pixel counts towards the mean, so at full strength it lands exactly on the
  // target. Alpha 20 is still tinted, alpha 15 is not.
  const source = pixels([100, 100, 100, 255], [140, 140, 140, 20], [120, 120, 120, 15]);
  const tinted = tintPixels(source, ' C89664 ', 1, { lightnessStrength: 1 });
  expect([...tinted.slice(0, 4)]).toEqual(WARM);
  expect([...tinted.slice(4, 8)]).not.toEqual([140, 140, 140, 20]);
  expect([...tinted.slice(8)]).toEqual([120, 120, 120, 15]);
  // A strength of 0 acts like a missing one and falls back to the default.
  expect([...tintPixels(source, '#c89664', 0)]).toEqual([...tintPixels(source, '#c89664')]);
  // A colour name cannot be parsed, so the picture comes back as an unchanged copy.
  expect([...tintPixels(source, 'red', 1)]).toEqual([...source]);
  // The lightness of about 0.59 plus 0.5 is capped at 1, which is white.
  const grey = tintPixels(source, '#c89664', 1, { saturation: 0, lightnessOffset: 0.5, lightnessStrength: 1 });
  expect([...grey.slice(0, 3)]).toEqual([255, 255, 255]);
  // A third of a turn takes red to green.
  const turned = tintPixels(source, '#ff0000', 1, { lightnessStrength: 1, hueShift: 120 });
  expect([...turned.slice(0, 3)]).toEqual([0, 255, 0]);
});
