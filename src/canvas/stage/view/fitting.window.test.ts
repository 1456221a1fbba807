/*
 * Checks where the view ends up when nodes are fitted, focused or moved clear of what floats over
 * the canvas. Each test puts cards in the world, calls one of the view's movers and reads back the
 * zoom and the world point in the middle. The expected numbers follow from the stage's size, the
 * margins and the zoom limits.
 */
import { beforeEach, expect, test } from 'vitest';
import { clearScene } from '../clearing';
import { canvasNodes, rebuildNodeIndex } from '../node-list';
import { mount, wrap } from '../stage';
import { openTestCanvas, putCard } from '../test-canvas';
import { bringBesidePanel, fitToNodes, fitView, focusCanvasNode, moveIntoView } from './fitting';
import { centerWorld, setView, view, zoom } from './view';

/** The canvas is 800 × 600 pixels large. */
openTestCanvas();

beforeEach(() => {
  clearScene();
  setView({ x: 0, y: 0, scale: 1 });
});

/**
 * Rounded to thousandths, as dividing by the zoom leaves tiny remainders.
 */
const centre = () => centerWorld().map((at) => Math.round(at * 1000) / 1000);

test('an empty canvas goes back to its origin', () => {
  setView({ x: 50, y: 60, scale: 2 });
  fitView();
  expect(view()).toEqual({ x: 0, y: 0, scale: 1 });
});

test.each([
  ['all, never closer than 1.2', fitView, [[1000, 1000]], 1.2, [1050, 1050]],
  [
    'all, with a margin of 60',
    fitView,
    [
      [1000, 1000],
      [-900, 0],
    ],
    800 / 2120,
    [100, 550],
  ],
  [
    'all, however far apart',
    fitView,
    [
      [900_000, 0],
      [-900, 0],
    ],
    0.05,
    [449_600, 50],
  ],
  ['some, never closer than 1', () => fitToNodes(canvasNodes()), [[1000, 1000]], 1, [1050, 1050]],
  [
    'some, with a margin of 80',
    () => fitToNodes(canvasNodes()),
    [
      [1000, 1000],
      [-900, 0],
    ],
    800 / 2160,
    [100, 550],
  ],
  [
    'some, never farther than 0.08',
    () => fitToNodes(canvasNodes()),
    [
      [900_000, 0],
      [-900, 0],
    ],
    0.08,
    [449_600, 50],
  ],
] as const)('fitting shows %s', (_, show, places, scale, middle) => {
  // Cards are 100 wide here: from -900 to 1100 is 2000, and 60 on each side makes the 2120 that
  // the 800 pixels are divided by.
  for (const [x, y] of places) putCard(`at ${x}`, x, y);
  show();
  expect(zoom()).toBeCloseTo(scale, 6);
  expect(centre()).toEqual(middle);
});

test('what the tool rail would cover is shown beside it', () => {
  const rail = Object.assign(document.createElement('div'), { id: 'vd-rail' });
  rail.style.cssText = 'position: absolute; inset: 100px auto 100px 12px; width: 88px';
  wrap().append(rail);
  const wide = putCard('wide', 0, 0, 1000, 100);
  rebuildNodeIndex();

  fitView();
  // 700 pixels are free, and a margin of 60 belongs to each side.
  expect([zoom(), wide.getClientRect().x]).toEqual([0.625, 137.5]);
  // Centred at zoom 0.625 the card would start at 87.5, below the rail that ends at 100, so the
  // place beside it is taken.
  focusCanvasNode(wide);
  expect(wide.getClientRect().x).toBeGreaterThan(100);

  clearScene();
  // At about 0.97 the card starts near 352 pixels, clear of the rail, so it is centred in the
  // whole stage.
  putCard('narrow', 0, 0, 100, 500);
  fitView();
  expect(centre()).toEqual([50, 250]);

  // One that was just made: the view moves no farther than it must.
  setView({ x: 0, y: 0, scale: 1 });
  moveIntoView(putCard('free', 101, 0));
  expect(view()).toEqual({ x: 0, y: 0, scale: 1 });
  // The free area starts at 100 and 16 pixels of air are kept, so the card's left side goes from
  // 50 to 116.
  moveIntoView(putCard('below it', 50, 150));
  expect(view()).toEqual({ x: 66, y: 0, scale: 1 });
  // The free area is worked out from the elements in the wrap, so a rail left there would shift
  // later results.
  rail.remove();
});

test('nodes that are not on the canvas cannot be shown, and a hidden canvas keeps its view', () => {
  const card = putCard('gone', 300, 300);
  // A hidden mount has no client size, and without one the view is left alone.
  mount().style.display = 'none';
  fitView();
  fitToNodes([card]);
  focusCanvasNode(card);
  mount().style.display = '';
  card.remove();
  expect(fitToNodes([card])).toBe(false);
  expect(view()).toEqual({ x: 0, y: 0, scale: 1 });
});

test.each([
  ['a small one fills 1/1.6 of the view, as far as the zoom goes', 100, 1, 3],
  ['a large one, too', 400, 0.5, 600 / 1.6 / 400],
  ['but what is seen gets no smaller', 4000, 0.5, 0.5],
  ['unless it was larger than life', 4000, 2, 1],
])('focusing a node: %s', (_, size, from, to) => {
  const card = putCard('card', 1000, 500, size, size);
  rebuildNodeIndex();
  setView({ x: 0, y: 0, scale: from });
  focusCanvasNode(card);
  // For the card of 100 the height asks for 600 / 160 = 3.75, which the zoom limit cuts to 3.
  expect(zoom()).toBeCloseTo(to, 6);
  expect(centre()).toEqual([1000 + size / 2, 500 + size / 2]);
});

test.each([
  ['what it would cover stands beside it', 300, 400, { x: -116, y: 0, scale: 1 }],
  ['what it leaves free stays', 100, 400, { x: 0, y: 0, scale: 1 }],
  ['what has no room beside it gets smaller', 20, 710, { x: 0, y: 0, scale: 0.8 }],
  ['what was not seen as a whole stays', 500, 400, { x: 0, y: 0, scale: 1 }],
])('a panel opens on the right: %s', (_, x, width, expected) => {
  document.documentElement.style.setProperty('--side-panel', '200px');
  // The room ends at 800 - 200 - 16 = 584, so a right side at 700 moves by -116. The room is 568
  // wide, and 568 / 710 gives the zoom of 0.8.
  bringBesidePanel([putCard('card', x, 0, width, 0)]);
  expect(view()).toEqual(expected);
  document.documentElement.style.removeProperty('--side-panel');
});
