/*
 * Pins down where `dependencyLayout` puts items by feeding it small made-up graphs and comparing
 * corners, some to the exact unit and some only by their order or proportions. Most cases go
 * through `laidOut`, which turns the answered map into plain pairs of x and y. Expected numbers
 * follow from the layout's gaps and from the default size of 300 by 200, so changing either moves
 * them. The cases share no state and can run in any order.
 */
import { expect, test } from 'vitest';
import { type ArrangedItem, dependencyLayout, type FeedingPair } from './dependency-layout';

/**
 * Pictures by default, so a panel or a book has to set `isPicture` to false; only then is it
 * stacked in a single column and kept out of the loose pictures.
 */
const item = (id: string, x = 0, y = 0, width = 300, height = 200): ArrangedItem => {
  return { id, x, y, width, height, isPicture: true };
};

/** What rooms are brought together in. */
const book = { ...item('book'), isPicture: false, isBeside: true };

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
  // Tops that differ by at most 1 count as level, so x decides and `other` goes first. The corner
  // combines the smallest x and the smallest y, 20 and 50, and `one` follows at 20 + 300 + 120 =
  // 440.
  expect(laidOut([item('one', 50, 50), item('other', 20, 51)])).toEqual({ other: [20, 50], one: [440, 50] });
});

test('results stand in a grid, and what feeds several of them level with their middle', () => {
  const results = Array.from({ length: 5 }, (_, place) => item(`r${place}`, 500, place));
  const places = laidOut(
    [item('source'), ...results],
    results.map(({ id }) => ['source', id]),
  );
  // Its y is left open because it comes from rounding: the middles of the results average (3 * 100
  // + 2 * 354) / 5 = 201.6, which puts the top at 102.
  expect(places.source).toEqual([0, expect.any(Number)]);
  expect(places.r0).toEqual([450, 0]);
  // Five results take three columns, the square root of 5 rounded up, each 300 + 56 wide.
  expect(places.r2).toEqual([450 + 2 * 356, 0]);
  expect(places.r3).toEqual([450, 254]);
});

test('results that are arranged once more stay where they are, in whatever order they are given', () => {
  // Mixed widths matter here: a picture of 150 is centred in a cell of 300, so its corner is 75
  // further right, and a second run has to read the same order from such shifted corners.
  const results = Array.from({ length: 7 }, (_, place) => item(`r${place}`, 500, 0, place % 3 ? 300 : 150));
  const pairs = results.map(({ id }): FeedingPair => ['generator', id]);
  const items = [{ ...item('generator'), isPicture: false }, ...results];
  const places = dependencyLayout(items, pairs);
  const arranged = items.map((each) => ({ ...each, ...places.get(each.id) })).toReversed();
  expect(new Map([...dependencyLayout(arranged, pairs)].toSorted())).toEqual(new Map([...places].toSorted()));
});

test('rooms that a book and a list bring together stand below one another, each in line, with these behind them', () => {
  const steps = ['photo', 'generator', 'result', 'enlarged'];
  const rooms = ['living', 'bed', 'bath', 'hall'].map((room, place) =>
    steps.map((step) => ({ ...item(`${step} ${room}`, 0, place * 300), isPicture: step !== 'generator' })),
  );
  // The last step of each room has no successor and so feeds the book.
  const pairs = rooms.flatMap((room) => room.map(({ id }, place): FeedingPair => [id, room[place + 1]?.id ?? 'book']));
  const furnishing = rooms.map(([, , result]): FeedingPair => [result?.id ?? '', 'list']);
  const places = laidOut([...rooms.flat(), { ...book, id: 'list' }, book], [...pairs, ...furnishing, ['list', 'book']]);
  expect(steps.map((step) => places[`${step} bed`])).toEqual([0, 450, 900, 1350].map((x) => [x, 310]));
  // Four lines are 3 * 310 + 200 = 1130 high, and both holders are centred beside them at (1130 -
  // 200) / 2 = 465.
  expect([places.list, places.book]).toEqual([1800, 2250].map((x) => [x, 465]));
});

test('so do rooms that share a light, a style and a material with its sample, which stand before them; a photograph that is in the book, too, stays in line', () => {
  const steps = ['photo', 'generator', 'result'];
  const rooms = ['living', 'bed', 'bath'].map((room, place) =>
    steps.map((step) => ({ ...item(`${step} ${room}`, 0, place * 300), isPicture: step !== 'generator' })),
  );
  const pairs = rooms.flatMap(([photo, generator, result]): FeedingPair[] => [
    [photo?.id ?? '', generator?.id ?? ''],
    [generator?.id ?? '', result?.id ?? ''],
    [photo?.id ?? '', 'book'],
    [result?.id ?? '', 'book'],
    ...['light', 'style', 'material'].map((shared): FeedingPair => [shared, generator?.id ?? '']),
  ]);
  // The sample touches no room at all; it goes to the front only because everything it is
  // connected with, the material, is itself a holder.
  const shared = ['light', 'style', 'material', 'sample'].map((id, place) => {
    return { ...item(id), isPicture: place % 2 === 1, isBeside: true };
  });
  const places = laidOut([...shared, ...rooms.flat(), book], [...pairs, ['sample', 'material']]);
  const lines = rooms.map((room) => [...new Set(room.map(({ id }) => places[id]?.[1]))]);
  expect(lines).toEqual([[0], [310], [620]]);
  const columns = ['sample', 'light', 'material', ...steps.map((step) => `${step} bed`), 'book'].map(
    (id) => places[id]?.[0] ?? 0,
  );
  expect(columns).toEqual(columns.toSorted((one, other) => one - other));
  // Sorting would let equal columns pass, so the count proves that all seven differ. The style is
  // left out, as it shares a layer with the sample.
  expect(new Set(columns).size).toBe(7);
});

test('a result that is the style of other rooms stands behind its own generator', () => {
  const rooms = ['living', 'bed', 'bath'];
  const generators = rooms.map((room) => ({ ...item(`generator ${room}`), isPicture: false }));
  const others = rooms.flatMap((room) => [item(`photo ${room}`), { ...item(`result ${room}`), isBeside: true }]);
  // The living room's result feeds the other two generators but not its own, which would close a
  // circle. Having a parent keeps this picture from being taken for a holder and put in front.
  const pairs = rooms.flatMap((room): FeedingPair[] => [
    [`photo ${room}`, `generator ${room}`],
    [`generator ${room}`, `result ${room}`],
    ['result living', `generator ${room === 'living' ? 'bed' : room}`],
  ]);
  const places = laidOut([...generators, ...others], pairs);
  expect(places['result living']?.[0]).toBeGreaterThan(places['generator living']?.[0] ?? 0);
});

// In a single row the five blocks would be 18730 wide and 2700 high, nearly 7 to 1. With a book
// the rows are formed inside `blockAround`, without one in `dependencyLayout` itself, so both ways
// are tried.
test.each([false, true])('a flat with far more pictures of one room is no long strip; with a book: %s', (hasBook) => {
  const rooms = [
    item('living', 500, 0, 6000, 2700),
    ...['bed', 'bath', 'hall', 'study'].map((id) => item(id, 500, 9, 2500, 900)),
  ];
  const photos = rooms.map(({ id }, place) => item(`photo ${id}`, 0, place * 300));
  const pairs = rooms.flatMap(({ id }): FeedingPair[] => [
    [`photo ${id}`, id],
    ...(hasBook ? [[id, 'book'] as const] : []),
  ]);
  const all = [...photos, ...rooms, ...(hasBook ? [book] : [])];
  const places = laidOut(all, pairs);
  const ends = all.map(({ id, width, height }) => [(places[id]?.[0] ?? 0) + width, (places[id]?.[1] ?? 0) + height]);
  const [width = 0, height = 1] = [0, 1].map((axis) => Math.max(...ends.map((end) => end[axis] ?? 0)));
  expect(width / height).toBeLessThan(2.2);
});

test('photographs stand in a grid before the panel that they feed, and other panels that feed it below one another', () => {
  const photos = ['p1', 'p2', 'p3', 'p4'].map((id, place) => item(id, place * 10, place));
  const panels = ['light', 'materials', 'generator'].map((id) => ({ ...item(id, 900, 900), isPicture: false }));
  const feeding = [...photos, ...panels.slice(0, 2)].map(({ id }): FeedingPair => [id, 'generator']);
  // The grid's centre would have to rise above the top to be level with the generator, so it is
  // held at 0. Both panels wish for the same height, and the second is pushed down to 200 + 54.
  const places = laidOut([...photos, ...panels], feeding);
  expect(places).toEqual({
    p1: [0, 0],
    p2: [356, 0],
    p3: [0, 254],
    p4: [356, 254],
    light: [712, 0],
    materials: [712, 254],
    generator: [1162, expect.any(Number)],
  });
});

test('many pictures that are connected with nothing stand together, each room by itself', () => {
  const rooms = ['客厅', '主卧'];
  const photos = Array.from({ length: 12 }, (_, place) => ({
    ...item(`${place}`, place * 400),
    room: rooms[place % 2],
  }));
  // Twelve loose photographs exceed the limit of nine and go into one grid, while the connected
  // pair remains a block of its own.
  const places = laidOut([...photos, item('photo', 0, 900), item('result', 0, 900)], [['photo', 'result']]);
  const [first = [], second = []] = rooms.map((room) =>
    photos.filter((photo) => photo.room === room).map(({ id }) => places[id]?.[1] ?? 0),
  );
  expect(Math.min(...second)).toBe(Math.max(...first) + 200 + 160);
  // What is worked on comes first.
  expect(places.photo?.[0]).toBeLessThan(Math.min(...photos.map(({ id }) => places[id]?.[0] ?? 0)));
});

// In a circle no item ever runs out of waiting parents, so both keep depth 0 and share one layer
// instead of being lost.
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
  // Two of these side by side would already be 1920 wide and 100 high, so each gets its own row,
  // 100 + 110 below the last.
  const wide = Array.from({ length: 4 }, (_, place) => item(`w${place}`, place * 10, 0, 900, 100));
  expect(laidOut(wide)).toMatchObject({ w0: [0, 0], w1: [0, 210], w2: [0, 420] });
});
