/*
 * Checks three-way merging from both sides. A table gives a common start, two changed copies and
 * the expected result, which `toEqual` compares with list order counting and field order not. A
 * second test counts how often the clash callback runs.
 */
import { expect, test } from 'vitest';
import { merged } from './merged';

const [A, B, C] = ['a', 'b', 'c'].map((id) => ({ id, name: id }));
/**
 * `own` and `other` keep the id `a`, so the merge pairs them with `A` as one item despite their
 * different names.
 */
const own = { ...A, name: '我的' };
const other = { ...A, name: '他们的' };

test.each<[string, unknown, unknown, unknown, unknown]>([
  ['fields that each has changed', { x: 1, y: 1 }, { x: 2, y: 1 }, { x: 1, y: 3 }, { x: 2, y: 3 }],
  ['a field that one has taken away', { x: 1, y: 1 }, { y: 2 }, { x: 1, y: 1 }, { y: 2 }],
  ['items that each has added', [A], [A, B], [A, C], [A, B, C]],
  ['an item that both have added', [], [A], [A, B], [A, B]],
  ['an item that one has taken out, and the other left', [A, B], [B], [A, B, C], [B, C]],
  ['an item that they have taken out while I was changing it', [A, B], [own, B], [B], [own, B]],
  ['my order, with their changes', [A, B], [B, A], [other, B, C], [B, C, other]],
  ['their order, with my changes', [A, B], [own, B], [B, A], [B, own]],
  ['numbers, which are one value', { box: [0, 0] }, { box: [1, 0] }, { box: [0, 2] }, { box: [1, 0] }],
])('%s come together', (_, before, mine, theirs, both) => {
  expect(merged(before, mine, theirs)).toEqual(both);
});

test('who has changed the same in another way hears of it, and nobody else', () => {
  const clashes = (mine: unknown, theirs: unknown) => {
    let count = 0;
    merged<unknown>([A, B], mine, theirs, () => {
      count += 1;
    });
    return count;
  };
  expect([clashes([own, B], [other, B]), clashes([own, B], [own, B, C]), clashes([own, B], [A, C])]).toEqual([1, 0, 0]);
});
