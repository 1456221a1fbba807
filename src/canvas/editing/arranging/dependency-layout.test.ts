import { expect, test } from 'vitest';
import { type ArrangedItem, dependencyLayout, type FeedingPair } from './dependency-layout';

const item = (id: string, x = 0, y = 0, width = 300, height = 200): ArrangedItem => ({ id, x, y, width, height });

function laidOut(items: ArrangedItem[], pairs: FeedingPair[] = []): Record<string, [number, number]> {
  return Object.fromEntries([...dependencyLayout(items, pairs)].map(([id, { x, y }]) => [id, [x, y]]));
}

test('what hangs together stands in line, what does not side by side', () => {
  expect(
    laidOut(
      [item('c', 900, 40), item('a', 10, 90), item('b', 70, 400)],
      [
        ['a', 'b'],
        ['b', 'c'],
      ],
    ),
  ).toEqual({
    a: [10, 40],
    b: [460, 40],
    c: [910, 40],
  });
  expect(laidOut([item('one', 50, 50), item('other', 20, 51)])).toEqual({ other: [20, 50], one: [440, 50] });
});

test('results stand in a grid, and what feeds several of them level with their middle', () => {
  const results = Array.from({ length: 5 }, (_, place) => item(`r${place}`, 500, place));
  const places = laidOut(
    [item('source'), ...results],
    results.map(({ id }) => ['source', id]),
  );
  expect(places.source).toEqual([0, expect.any(Number)]);
  expect(places.r0).toEqual([450, 0]);
  expect(places.r2).toEqual([450 + 2 * 356, 0]);
  expect(places.r3).toEqual([450, 254]);
});

test('a circle of items is laid out too, and wide canvases go on in another row', () => {
  expect(
    Object.keys(
      laidOut(
        [item('a'), item('b')],
        [
          ['a', 'b'],
          ['b', 'a'],
        ],
      ),
    ),
  ).toHaveLength(2);
  const wide = Array.from({ length: 4 }, (_, place) => item(`w${place}`, place * 10, 0, 900, 100));
  expect(laidOut(wide)).toMatchObject({ w0: [0, 0], w1: [0, 210], w2: [0, 420] });
});
