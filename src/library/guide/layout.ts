/*
 * Works out positions for the guide's nodes in one pass downwards. `y` is the top of the next row;
 * `row` and `cameras` place their nodes there and then move it on by the tallest height and a gap.
 * The order of the calls is therefore the order on the canvas, and a larger node pushes down what
 * follows.
 */
import type { Size } from '../../canvas/stage/media/pictures';
import type { Point } from '../../canvas/stage/view/view';
import type { GuideKey } from './content';

const GAP_X = 110;
/** Between notes and what they speak of. */
const NOTE_GAP = 80;
const BLOCK_GAP = 170;
const PAGE_GAP = 330;
const COLUMN_GAP = 60;
/** The line that everything is centred on. */
const XC = 1500;

/** Where each node of the guide stands, from top to bottom, by how large they are. */
export function guideLayout(sizeOf: (key: GuideKey) => Size): Map<GuideKey, Point> {
  const places = new Map<GuideKey, Point>();
  let y = 0;
  const put = (key: GuideKey, x: number, top: number) => places.set(key, { x: Math.round(x), y: Math.round(top) });

  const row = (gap: number, keys: readonly GuideKey[], isLevelAtTop = false) => {
    const sizes = keys.map(sizeOf);
    const height = Math.max(...sizes.map((size) => size.height));
    // Widths of 300 and 500 make 910 with the gap: the first node starts at 1045, the second at
    // 1455.
    let x = XC - (sum(sizes.map(({ width }) => width)) + GAP_X * (keys.length - 1)) / 2;
    for (const [place, key] of keys.entries()) {
      const size = sizes[place] ?? { width: 0, height };
      put(key, x, isLevelAtTop ? y : y + (height - size.height) / 2);
      x += size.width + GAP_X;
    }
    y += height + gap;
  };
  const notes = (gap: number, ...keys: GuideKey[]) => row(gap, keys, true);

  // Leaves `y` alone, so that two columns can start at the same height. Answers its own height
  // without the gap after the last node: 200 and 300 give 560.
  const column = (x: number, keys: readonly GuideKey[]): number => {
    let top = y;
    for (const key of keys) {
      put(key, x, top);
      top += sizeOf(key).height + COLUMN_GAP;
    }
    return top - COLUMN_GAP - y;
  };
  const cameras = (gap: number, left: [GuideKey, GuideKey], middle: GuideKey, right: [GuideKey, GuideKey]) => {
    const [first, between, last] = [left[0], middle, right[0]].map((key) => sizeOf(key).width) as [
      number,
      number,
      number,
    ];
    const x = XC - (first + between + last + 2 * GAP_X) / 2;
    const height = Math.max(column(x, left), column(x + first + between + 2 * GAP_X, right));
    // The middle node is centred on the taller column; `y` may move only after this.
    put(middle, x + first + GAP_X, y + (height - sizeOf(middle).height) / 2);
    y += height + gap;
  };

  row(PAGE_GAP, ['cover', 'n-how']);

  notes(PAGE_GAP, 'n-canvas', 'n-select', 'n-edit');

  notes(NOTE_GAP, 'n-render');
  row(NOTE_GAP, ['in-struct', 'gen-core', 'out-render']);
  notes(PAGE_GAP, 'n-conn3');

  notes(NOTE_GAP, 'n-multi');
  cameras(PAGE_GAP, ['in-a', 'in-b'], 'gen-multi', ['out-a', 'out-b']);

  notes(NOTE_GAP, 'n-soft');
  row(BLOCK_GAP, ['out-soft', 'soft1']);
  notes(NOTE_GAP, 'n-layout');
  row(PAGE_GAP, ['out-layout', 'layout1']);

  notes(NOTE_GAP, 'n-plan');
  row(BLOCK_GAP, ['in-axis', 'gen-plan', 'out-plan']);
  notes(NOTE_GAP, 'n-concept');
  row(PAGE_GAP, ['in-sketch', 'gen-concept', 'out-concept']);

  notes(0, 'n-next', 'n-about');
  return places;
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
