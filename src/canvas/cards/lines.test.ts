/*
 * Checks where `linesOf` breaks and cuts text, using a simple measure in place of real fonts, so
 * that widths can be counted by hand. Each row of the table gives a rule, a text, a width and the
 * lines expected.
 */
import { expect, test } from 'vitest';
import { linesOf } from './lines';

/** Chinese characters and emoji are two wide, all others one. */
const measure = (text: string) => [...text].reduce((sum, letter) => sum + (letter < '⺀' && letter !== '“' ? 1 : 2), 0);

test.each([
  ['between any two characters', '客厅灯光偏冷', 8, ['客厅灯光', '偏冷']],
  ['never before a full stop', '客厅灯光。偏冷', 8, ['客厅灯', '光。偏冷']],
  ['never after an opening quote', '改成《北欧》', 6, ['改成', '《北', '欧》']],
  ['not within a word or a price', '用 IKEA 的 ¥1,299 款', 9, ['用 IKEA ', '的 ¥1,299 ', '款']],
  ['not within a size', '砖 750×1500 铺', 9, ['砖 ', '750×1500 ', '铺']],
  ['not at a blank that holds', '高 15\u00a0cm 处', 6, ['高 ', '15\u00a0cm ', '处']],
  ['within a word that has no room', 'https://a.cn/b', 6, ['https:', '//a.cn', '/b']],
  ['not before what closes such a word', '（CLOSED）。', 8, ['（CLOSE', 'D）。']],
  ['within a row of dots that has no room', '......', 4, ['....', '..']],
  ['not within an emoji', '家👨‍👩‍👧家', 2, ['家', '👨‍👩‍👧', '家']],
  ['where the designer has broken it', '一\r\n\n二', 8, ['一', '', '二']],
])('a line breaks %s', (_where, text, width, lines) => {
  expect(linesOf(text, width, measure)).toEqual(lines);
});

test('what has no room is cut off with an ellipsis', () => {
  // The ellipsis is one wide here: four characters and it make 9, over the 8 allowed, so one more
  // character goes and 7 remain.
  expect(linesOf('客厅灯光偏冷', 8, measure, 1)).toEqual(['客厅灯…']);
  expect(linesOf('客厅\n主卧\n次卧', 8, measure, 2)).toEqual(['客厅', '主卧…']);
  // A text that just fills its last allowed line gets no ellipsis.
  expect(linesOf('客厅灯光', 8, measure, 1)).toEqual(['客厅灯光']);
});
