/*
 * Checks that a saved order and the difference found by `orderChange` give back the wanted order
 * through `inOrder`. `applied` plays the save itself: it drops and adds records but moves none.
 * Fixed cases show which ids are named, and random ones cover saves with an unknown result.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { inOrder, type OrderChange, orderChange } from './record-order';

const mapOf = (ids: Iterable<string>) => new Map([...ids].map((id) => [id, id.toUpperCase()]));
const orderOf = (map: ReadonlyMap<string, string>) => [...map.keys()].join('');

/** What is there once a difference has been applied: the saved ones in their places, the new ones behind them. */
const applied = (saved: Iterable<string>, wanted: Iterable<string>) => {
  const records = mapOf([...saved].filter((id) => [...wanted].includes(id)));
  // Setting a key that a Map already has keeps its place; only new ones go to the end.
  for (const id of wanted) records.set(id, id.toUpperCase());
  return records;
};

test.each<[string, string, string, OrderChange | undefined]>([
  ['nothing has changed', 'abcd', 'abcd', undefined],
  ['some have gone, others are new', 'abcd', 'adxy', undefined],
  ['a deleted one is back in its place', 'abde', 'abcde', [['b', 'c']]],
  ['the first has become the last', 'abcd', 'bcda', [['d', 'a']]],
  ['the last has become the first', 'abcd', 'dabc', [['', 'd']]],
  [
    'two stretches',
    'abcd',
    'axybzcd',
    [
      ['a', 'x', 'y'],
      ['b', 'z'],
    ],
  ],
])('%s', (_, saved, wanted, change) => {
  // For "bcda" the saved places are 1, 2, 3, 0: b, c and d rise and stay, so only a is named,
  // behind d.
  expect(orderChange(mapOf(saved), mapOf(wanted), () => true)).toEqual(change);
  expect(orderOf(inOrder(applied(saved, wanted), change ?? []))).toBe(wanted);
});

test('any canvas ends in its own order, also after a save of which nobody knows what it has written', () => {
  const ids = [...'abcdefghijkl'];
  const some = fc.shuffledSubarray(ids);
  fc.assert(
    fc.property(some, some, some, some, (saved, wanted, doubted, strays) => {
      const change = orderChange(mapOf([...saved, ...doubted]), mapOf(wanted), (id) => !doubted.includes(id));
      // The doubted ones may be there or not, and anywhere.
      const sure = saved.filter((id) => !doubted.includes(id));
      const found = strays.filter((id) => doubted.includes(id));
      // Up to two doubted records stand before the sure ones, the rest behind them.
      const held = [...found.slice(0, 2), ...sure, ...found.slice(2)];
      // Maps with the same entries are equal here in whatever order, so the order is compared
      // separately.
      expect(inOrder(applied(held, wanted), change ?? [])).toEqual(mapOf(wanted));
      expect(orderOf(inOrder(applied(held, wanted), change ?? []))).toBe(wanted.join(''));
    }),
  );
});

test('no record is lost where another program has changed the canvas', () => {
  // Nothing follows "gone", so a is left out at first and added at the end; x has no record and is
  // skipped.
  expect(orderOf(inOrder(mapOf('abc'), [['gone', 'a', 'x']]))).toBe('bca');
});
