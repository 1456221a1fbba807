import type { Size } from '../../../canvas/stage/media/pictures';
import type { Box } from '../../../canvas/stage/view/box';

/** What a page has for its pictures and words. */
export interface PageSpace extends Size {
  /** Between pictures. */
  gap: number;
  /** What each picture has below it, such as a caption. */
  strip: number;
  /** The narrowest column of words. */
  column: number;
  /** How high the words are in a column of some width. */
  wordsIn(width: number): number;
}

/** Places for pictures and words, from the space's corner. */
interface Arranged {
  boxes: Box[];
  words: Box;
}

interface Way extends Arranged {
  /** What the pictures' area counts here. */
  likes: number;
  /** What stays free between pictures and margin, below the words. */
  hole: number;
}

/** Columns stand in a row; in each, pictures stand below each other. Shapes are widths for a height of 1. */
type Column = readonly number[];
type Row = readonly Column[];

/** Between pictures and words. */
const BESIDE = 48;
const BELOW = 34;
/** Of the space, words below pictures are no higher, and words beside them no wider. */
const MOST_BELOW = 0.45;
const MOST_BESIDE = 0.4;
/** Lines beside a narrow picture become no longer than so many of the narrowest columns. */
const WIDEST = 2.6;
/** Words are best below the pictures, then among the last ones, then in a column of their own. */
const LIKES = { below: 1, among: 0.92, beside: 0.85 };
/** How much a hole counts against the same area of pictures. */
const HOLE = 0.5;
/** A page of which less is used, from its top, looks unfinished. What is missing counts so much. */
const LEAST_USED = 0.9;
const UNUSED = 1.2;
/** Several pictures on less of the width stand beside an empty half. */
const LEAST_WIDE = 0.56;
/** No picture should be so many times as large as another, twice as wide and high, unless their shapes are further apart. */
const MOST_UNEVEN = 4;
/** Where all have about the same shape, they should have about the same size, too, unless they become so much smaller by that. */
const SAME_SHAPE = 1.15;
const SAME_SIZE = 1.5;
const MUCH_SMALLER = 0.7;
/** How soon pictures of too different sizes are worse than smaller ones, and from where on the small ones look like stamps. */
const FAIRNESS = 2.5;
const STAMPS = 3;
/** What stamps cost, and an empty half: almost anything is better. */
const UGLY = 1;
/** Edges that are closer than so many gaps, and not level, look like a mistake. Pictures count less then. */
const NEARLY = { tops: 7, sides: 3 };
const ASKEW = 0.5;
/** Rows are as high as they have to be, to so many units. */
const EXACT = 2;

/**
 * Places for pictures of these shapes, whole and in their order, and for the words that go with them. They stand in rows of
 * the same width, which begin at the left margin. Of all ways to part them, the one is taken that shows them largest, with no
 * small ones beside large ones and few holes.
 */
export function arrangePage(shapes: readonly number[], space: PageSpace): Arranged {
  const { width, height } = space;
  const areAlike = Math.max(...shapes) / Math.min(...shapes) < SAME_SHAPE;
  const none: Arranged = { boxes: [], words: { x: 0, y: 0, width, height } };
  const bests = (areAlike ? [MOST_UNEVEN, SAME_SIZE] : [MOST_UNEVEN]).map((mostUneven) => ({
    mostUneven,
    arranged: none,
    worth: Number.NEGATIVE_INFINITY,
  }));
  for (const rows of partings(shapes)) {
    for (const way of waysToPlace(rows, space)) {
      if (!way.boxes.every((box) => box.width > 0 && box.height > 0)) continue;
      const { seen, lost } = worthOf(way, space);
      for (const best of bests) {
        // To compare each picture with all others takes longer, and makes no way better.
        if (seen - lost <= best.worth) continue;
        const isLevel = areLevel(way.boxes, space);
        const uneven = unevenness(way.boxes, best.mostUneven);
        const worth = (seen * (isLevel ? 1 : ASKEW)) / uneven ** FAIRNESS - lost - (uneven > STAMPS ? UGLY : 0);
        if (worth > best.worth)
          Object.assign(best, { arranged: { ...way, boxes: readInRows(way.boxes, rows) }, worth });
      }
    }
  }
  const [largest = none, even = largest] = bests.map(({ arranged }) => arranged);
  return sumOf(even.boxes, areaOf) < MUCH_SMALLER * sumOf(largest.boxes, areaOf) ? largest : even;
}

/**
 * Pictures of one shape that follow each other change places, to be read row by row also where they stand in columns: the upper
 * ones come first. None passes one of another shape: beside a high one, each column is read by itself.
 */
function readInRows(boxes: readonly Box[], rows: readonly Row[]): Box[] {
  const pictures = rows.flatMap((row, place) =>
    row.flatMap((column) => column.map((shape, below) => ({ shape: shape.toFixed(2), line: 2 * place + below }))),
  );
  let alike = 0;
  const places = pictures.map(({ shape, line }, place) => {
    if (shape !== pictures[place - 1]?.shape) alike += 1;
    return { alike, line, box: boxes[place] };
  });
  const read = places.toSorted((one, other) => one.alike - other.alike || one.line - other.line);
  return read.flatMap(({ box }) => box ?? []);
}

function waysToPlace(rows: readonly Row[], space: PageSpace): Way[] {
  return [
    ...withWordsBehind(rows, space),
    ...withWordsUnder(rows, space),
    withWordsBelow(rows, space) ?? withWordsBeside(rows, space),
  ];
}

/** All ways to part pictures: each begins a row, begins a column in it, or stands below the one before, of which there is one. */
function partings(shapes: readonly number[]): Row[][] {
  let all: Row[][] = [[]];
  for (const shape of shapes) {
    all = all.flatMap((rows) => {
      const above = rows.slice(0, -1);
      const row = rows.at(-1);
      const column = row?.at(-1);
      return [
        [...rows, [[shape]]],
        ...(row ? [[...above, [...row, [shape]]]] : []),
        ...(row && column?.length === 1 ? [[...above, [...row.slice(0, -1), [...column, shape]]]] : []),
      ];
    });
  }
  return all;
}

/** The words below the pictures, where these fill the width. */
function withWordsBelow(rows: readonly Row[], space: PageSpace): Way | undefined {
  const { width, height } = space;
  const high = space.wordsIn(width);
  if (high > height * MOST_BELOW) return undefined;
  const { boxes, ...placed } = placeRows(rows, { ...space, height: height - high - BELOW });
  if (placed.width < width - 1) return undefined;
  const y = placed.height + BELOW;
  return { boxes, words: { x: 0, y, width, height: height - y }, likes: LIKES.below, hole: 0 };
}

/** The words in a column beside the pictures: as wide as these leave it, and as they need it. */
function withWordsBeside(rows: readonly Row[], space: PageSpace): Way {
  const { width, height } = space;
  let column = space.column;
  while (column < width * MOST_BESIDE && space.wordsIn(column) > height) column += space.gap;
  const { boxes, ...placed } = placeRows(rows, { ...space, width: width - BESIDE - column });
  const free = width - placed.width - BESIDE;
  const words = { x: placed.width + BESIDE, y: 0, width: Math.min(free, space.column * WIDEST), height };
  const hole = free * Math.max(0, placed.height - space.wordsIn(words.width));
  return { boxes, words, likes: LIKES.beside, hole };
}

/** The words behind the last row's pictures, which are no higher than those above; all others fill the width. */
function withWordsBehind(rows: readonly Row[], space: PageSpace): Way[] {
  const { width, height, gap, strip } = space;
  const last = rows.at(-1);
  const before = placeRows(rows.slice(0, -1), space);
  const above = before.heights.at(-1);
  if (!last || !above || before.width < width - 1) return [];
  const y = before.height + gap;
  const { growth, fixed } = widthOf(last, space);
  const high = Math.min(above, height - y - strip, (width - BESIDE - space.column - fixed) / growth);
  const x = high * growth + fixed + BESIDE;
  const words = { x, y, width: width - x, height: height - y };
  if (high <= 0 || space.wordsIn(words.width) > words.height) return [];
  const boxes = [...before.boxes, ...placeRow(last, y, high, space)];
  const hole = words.width * Math.max(0, high - space.wordsIn(words.width));
  return [{ boxes, words, likes: LIKES.among, hole }];
}

/** The words under one of the last row's columns, which ends with them as the others end with pictures. All rows fill the width. */
function withWordsUnder(rows: readonly Row[], space: PageSpace): Way[] {
  const { width, height, gap, strip } = space;
  const last = rows.at(-1) ?? [];
  const before = placeRows(rows.slice(0, -1), space);
  if (last.length < 2 || (rows.length > 1 && before.width < width - 1)) return [];
  const y = rows.length > 1 ? before.height + gap : 0;
  return last.flatMap((column, place): Way[] => {
    const { growth, fixed } = widthOf(last.toSpliced(place, 1), space);
    const wideIn = (high: number) => width - gap - high * growth - fixed;
    // Words do not touch what stands on their right.
    const free = place < last.length - 1 ? 2 * gap : 0;
    const picturesIn = (wide: number) => wide * highOf(column) + (column.length - 1) * (strip + gap);
    const fits = (high: number) => {
      const wide = wideIn(high);
      return wide - free < space.column || picturesIn(wide) + BELOW + space.wordsIn(wide - free) <= high;
    };
    // The higher the row, the narrower this column, and the more is left under its pictures.
    let [low, high] = [0, height - y - strip];
    if (!fits(high)) return [];
    while (high - low > EXACT) {
      const middle = (low + high) / 2;
      if (fits(middle)) high = middle;
      else low = middle;
    }
    const wide = wideIn(high);
    if (wide - free < space.column) return [];
    const left = placeRow(last.slice(0, place), y, high, space);
    const x = Math.max(0, ...left.map((box) => box.x + box.width + gap));
    const own = placeRow([column], y, picturesIn(wide), space, x);
    const right = placeRow(last.slice(place + 1), y, high, space, x + wide + gap);
    const under = picturesIn(wide) + strip + BELOW;
    // They are meant to end with the row. A line more is better than a text without its end.
    const words = { x, y: y + under, width: wide - free, height: height - y - under };
    return [{ boxes: [...before.boxes, ...left, ...own, ...right], words, likes: LIKES.among, hole: 0 }];
  });
}

/** Of a row, how much wider it becomes with its height, and how wide it would be without any. */
function widthOf(row: Row, { gap, strip }: PageSpace) {
  let [growth, fixed] = [0, (row.length - 1) * gap];
  for (const column of row) {
    const high = highOf(column);
    growth += 1 / high;
    fixed -= ((column.length - 1) * (strip + gap)) / high;
  }
  return { growth, fixed };
}

/** Of the pictures in a column that is 1 wide. */
function highOf(column: Column): number {
  return sumOf(column, (shape) => 1 / shape);
}

/** Rows of the same width, as large as they fit into the space. */
function placeRows(rows: readonly Row[], space: PageSpace): Size & { boxes: Box[]; heights: number[] } {
  const { gap, strip } = space;
  const widths = rows.map((row) => widthOf(row, space));
  const between = rows.length * strip + (rows.length - 1) * gap;
  const highest = space.height - between + sumOf(widths, ({ growth, fixed }) => fixed / growth);
  const width = Math.min(space.width, highest / sumOf(widths, ({ growth }) => 1 / growth));
  const heights = widths.map(({ growth, fixed }) => (width - fixed) / growth);
  let y = 0;
  const boxes = rows.flatMap((row, place) => {
    const [top, high = 0] = [y, heights[place]];
    y += high + strip + gap;
    return placeRow(row, top, high, space);
  });
  return { boxes, heights, width, height: y - gap };
}

function placeRow(row: Row, top: number, high: number, { gap, strip }: PageSpace, from = 0): Box[] {
  let x = from;
  return row.flatMap((column) => {
    const [left, width] = [x, (high - (column.length - 1) * (strip + gap)) / highOf(column)];
    x += width + gap;
    let y = top;
    return column.map((shape) => {
      const box = { x: left, y, width, height: width / shape };
      y += box.height + strip + gap;
      return box;
    });
  });
}

/** In parts of the space: how much of it pictures fill, and how much is wasted. */
function worthOf({ boxes, words, likes, hole }: Way, { width, height, wordsIn }: PageSpace) {
  const end = Math.max(words.y + wordsIn(words.width), ...boxes.map((box) => box.y + box.height));
  return {
    seen: (likes * sumOf(boxes, areaOf)) / (width * height),
    lost:
      (HOLE * hole) / (width * height) +
      UNUSED * Math.max(0, LEAST_USED - end / height) +
      (areNarrow(boxes, width) ? UGLY : 0),
  };
}

function areNarrow(boxes: readonly Box[], width: number): boolean {
  return boxes.length > 1 && boxes.every((box) => box.x + box.width < LEAST_WIDE * width);
}

/** How much further the areas of two pictures are apart than they may be; 1 where none are. */
function unevenness(boxes: readonly Box[], most: number): number {
  let worst = 1;
  for (const one of boxes) {
    for (const other of boxes) {
      const areas = areaOf(one) / areaOf(other);
      if (areas <= most) continue;
      const shapes = (one.width * other.height) / (one.height * other.width);
      worst = Math.max(worst, areas / Math.max(most, shapes, 1 / shapes));
    }
  }
  return worst;
}

/** Whether pictures beside each other begin on one line, and those below each other begin and end on one, or else clearly apart. */
function areLevel(boxes: readonly Box[], { gap, strip }: PageSpace): boolean {
  const isOff = (one: number, other: number, gaps: number) => {
    const apart = Math.abs(one - other);
    return apart > 0.5 && apart < gaps * gap;
  };
  return boxes.every((one) =>
    boxes.every((other) => {
      const isBeside = Math.abs(other.x - one.x - one.width - gap) < 0.5;
      const isUnder = Math.abs(other.y - one.y - one.height - strip - gap) < 0.5;
      const isOffBelow =
        isOff(one.x, other.x, NEARLY.sides) || isOff(one.x + one.width, other.x + other.width, NEARLY.sides);
      return !(isBeside && isOff(one.y, other.y, NEARLY.tops)) && !(isUnder && isOffBelow);
    }),
  );
}

function areaOf({ width, height }: Size): number {
  return width * height;
}

function sumOf<Item>(items: Iterable<Item>, part: (item: Item) => number): number {
  let sum = 0;
  for (const item of items) sum += part(item);
  return sum;
}
