/*
 * Checks `arrangePage` on three page formats, partly with random pictures from fixed seeds and
 * partly with chosen sets. The random pages must keep hard rules, such as nothing overlapping or
 * leaving the space, and as a whole must look well used. The chosen ones pin down level edges,
 * even rows, reading order and how much of the page pictures fill. `pageWith` stands in for
 * measured text throughout, so no fonts are needed.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { Box } from '../../../canvas/stage/view/box';
import { arrangePage, type PageSpace } from './arranging';

/** The pages of 16 to 9, square, and upright as paper, between head and foot. */
const PAGES = [
  { width: 1460, height: 622, gap: 16, strip: 32, column: 272 },
  { width: 1260, height: 1122, gap: 14, strip: 32, column: 272 },
  { width: 1100, height: 1476, gap: 12.4, strip: 34, column: 289 },
];

/**
 * Widths for a height of 1. Those listed twice are drawn twice as often.
 */
const SHAPES = [1.5, 1.5, 1.33, 1.78, 1.78, 0.75, 0.67, 1, 1.41, 0.56, 2.35];

/** Words that fill so many units of area, below a title. */
function pageWith(page: Omit<PageSpace, 'wordsIn'>, area: number): PageSpace {
  // Whole lines of 30 below a title of 60: an area of 40000 in a column of 272 takes 4.9 lines, so
  // 5, and is 210 high.
  return { ...page, wordsIn: (width) => 60 + Math.ceil(area / width / 30) * 30 };
}

/** Pictures as they come from a visit, with shorter and longer words. */
const mixes = fc.record({
  page: fc.constantFrom(...PAGES),
  shapes: fc.array(fc.constantFrom(...SHAPES), { minLength: 1, maxLength: 7 }),
  area: fc.integer({ min: 4000, max: 160_000 }),
});

/**
 * Boxes overlap only if they do so in both directions; the 0.01 lets edges touch despite rounding.
 */
function isOver(one: Box, other: Box): boolean {
  const across = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const down = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  return across > 0.01 && down > 0.01;
}

test('whatever pictures a page has: they are whole, begin at its corner, and their words stand with them', () => {
  const check = fc.property(mixes, ({ page, shapes, area }) => {
    const space = pageWith(page, area);
    const { boxes, words } = arrangePage(shapes, space);
    // Comparing in order also shows that pictures only change places with others of their shape.
    expect(boxes.map(({ width, height }) => width / height)).toEqual(shapes.map((shape) => expect.closeTo(shape, 5)));
    expect(boxes[0]).toMatchObject({ x: 0, y: 0 });
    // Each picture is checked together with the strip below it, so captions may not run into
    // anything either.
    const all = [...boxes.map((box) => ({ ...box, height: box.height + space.strip })), words];
    for (const [place, one] of all.entries()) {
      expect(one.x + one.width).toBeLessThan(space.width + 0.01);
      expect(one.y + one.height).toBeLessThan(space.height + 0.01);
      for (const other of all.slice(place + 1)) expect(isOver(one, other)).toBe(false);
    }
    expect(space.wordsIn(words.width)).toBeLessThan(words.height + 0.01);
    // Right below a picture, or beside one and level with it.
    const isBelow = (box: Box) => Math.abs(box.x - words.x) < 0.01 && words.y - box.y - box.height - space.strip < 50;
    // The limit of 50 lies just above the distances that `arrangePage` leaves: 48 beside pictures
    // and 34 below them.
    const isBeside = ({ x, y, width }: Box) => y === words.y && words.x - x - width < 50;
    expect(boxes.some((box) => isBelow(box) || isBeside(box))).toBe(true);
  });
  // With a fixed seed each run tries the same 300 pages, and a failure can be repeated.
  fc.assert(check, { seed: 20, numRuns: 300 });
});

test('no stamps stand beside posters, and pages are used', () => {
  let [stamps, unfinished, columns] = [0, 0, 0];
  const found = fc.sample(mixes, { seed: 21, numRuns: 300 });
  for (const { page, shapes, area } of found) {
    const space = pageWith(page, area);
    const { boxes, words } = arrangePage(shapes, space);
    const areas = boxes.map(({ width, height }) => width * height);
    // The widest shape has four times the area of the narrowest where both are as high.
    if (Math.max(...areas) / Math.min(...areas) > 5.5) stamps += 1;
    // The height that the words need is what counts: their box reaches to the bottom of the space
    // anyway and would make each page look full.
    const end = Math.max(words.y + space.wordsIn(words.width), ...boxes.map(({ y, height }) => y + height));
    // One or two wide pictures cannot fill an upright page.
    if (shapes.length > 2 && end < space.height * 0.65) unfinished += 1;
    const side = Math.max(...boxes.map(({ x, width }) => x + width));
    if (shapes.length > 1 && side < space.width / 2) columns += 1;
  }
  // Small pictures are sometimes the lesser evil, so up to 2 of 300 pages may have them; the other
  // two counts must stay at 0.
  expect(stamps).toBeLessThan(found.length / 100);
  expect([unfinished, columns]).toEqual([0, 0]);
});

test('pictures beside each other begin on the same line, even where they would be a little larger otherwise', () => {
  // 1.78 is 1.19 times 1.5, more than `SAME_SHAPE` allows, so equal sizes are not sought here and
  // the level edges have to come from `areLevel`.
  const { boxes } = arrangePage([1.5, 1.5, 1.5, 1.5, 1.5, 1.78], pageWith(PAGES[2] as (typeof PAGES)[2], 40_000));
  const tops = [...new Set(boxes.map(({ y }) => Math.round(y)))];
  // The tops stay in the order of the pictures, so each new one must also lie lower than the one
  // before.
  for (const [place, top] of tops.slice(1).entries()) expect(top - (tops[place] ?? 0)).toBeGreaterThan(60);
});

test.each([
  ['four wide', 4, 1.5, [2, 2]],
  ['six upright', 6, 0.75, [6]],
])('%s pictures of one shape stand in even rows, and none of them small', (_, count, shape, rows) => {
  const { boxes } = arrangePage(Array(count).fill(shape), pageWith(PAGES[0] as (typeof PAGES)[0], 12_000));
  const tops = [...new Set(boxes.map(({ y }) => y))];
  // Counts the pictures that begin at each height, from the first row on: four wide ones give 2
  // and 2.
  expect(tops.map((top) => boxes.filter(({ y }) => y === top).length)).toEqual(rows);
  expect(new Set(boxes.map(({ width }) => Math.round(width))).size).toBe(1);
});

test('pictures of one size are read row by row, however long the words are', () => {
  for (const page of PAGES) {
    for (const [count, shape] of [4, 6].flatMap((number) =>
      [0.75, 1.33, 1.5, 1.78].map((each) => [number, each] as const),
    )) {
      for (let area = 4000; area < 160_000; area += 12_000) {
        const { boxes } = arrangePage(Array(count).fill(shape), pageWith(page, area));
        // Sorted by line and then from the left; rounding keeps tiny differences in height from
        // parting a line.
        const read = boxes.toSorted((one, other) => Math.round(one.y - other.y) || one.x - other.x);
        // Pages where the sizes differ are passed over, since their columns need not form common
        // lines.
        if (new Set(boxes.map(({ width }) => Math.round(width))).size === 1) expect(boxes).toEqual(read);
      }
    }
  }
});

test.each([
  ['four wide ones and a plan: 1 2 above 3 4', [1.5, 1.5, 1.5, 1.5, 1.41], 2, [0, 556, 0, 556, 0]],
  [
    'a plan and five wide ones: so are those that are not quite level',
    [1.41, 1.5, 1.5, 1.5, 1.5, 1.5],
    1,
    [0, 470, 0, 470, 0, 477],
  ],
  [
    'two wide ones on either side of a high plan: none passes it',
    [1.5, 1.5, 1.33, 1.5, 1.5],
    0,
    [0, 0, 422, 1054, 1054],
  ],
])('beside another shape, those of one shape are read row by row: %s', (_, shapes, place, lefts) => {
  const { boxes } = arrangePage(shapes, pageWith(PAGES[place] as (typeof PAGES)[0], 8000));
  // Left edges in the order of the shapes: 0, 556, 0, 556 is read left, right, left, right. In the
  // last case 0, 0 and 1054, 1054 are two columns read downwards, as the plan at 422 parts them.
  expect(boxes.map(({ x }) => Math.round(x))).toEqual(lefts);
});

test.each([
  ['nine wide', Array(9).fill(1.5), 2],
  ['four very wide', Array(4).fill(1.78), 2],
  ['five upright', Array(5).fill(0.75), 2],
  ['five wide', Array(5).fill(1.5), 0],
  ['a panorama and four wide', [1.78, 1.78, 1.78, 2.35, 1.5], 2],
])('%s pictures fill their page rather than being of one size', (_, shapes, place) => {
  const page = PAGES[place] as (typeof PAGES)[0];
  const { boxes } = arrangePage(shapes, pageWith(page, 40_000));
  // Pictures alone are counted, without strips and words. Equal sizes are given up where they
  // would show less than 0.7 of the area that the largest arrangement has.
  const seen = boxes.reduce((sum, { width, height }) => sum + width * height, 0);
  expect(seen / (page.width * page.height)).toBeGreaterThan(0.6);
});
