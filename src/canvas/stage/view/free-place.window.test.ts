import { beforeEach, expect, test } from 'vitest';
import type { CanvasNode } from '../canvas-node';
import { clearScene } from '../clearing';
import { openTestCanvas, putCard } from '../test-canvas';
import type { Box } from './boxes';
import {
  findFreeNodePlacement,
  freePlaceAt,
  groupPlace,
  nearestFreePlace,
  nodeVisualBox,
  ownMiddle,
  registerComingNodes,
  toolNodePlacement,
} from './free-place';
import { type Point, setView } from './view';

/** The canvas is 800 × 600 pixels large, and the tool rail takes 92 of them on the left. */
openTestCanvas();

let coming: Box[] = [];
registerComingNodes(() => coming);

beforeEach(() => {
  clearScene();
  coming = [];
  setView({ x: 0, y: 0, scale: 1 });
});

const place = (x: number, y: number) => at(findFreeNodePlacement({ x, y }, 100, 100));
const at = ({ x, y }: Point) => [x, y].map((each) => Math.round(each * 10) / 10);

test('a new node lies where it is wished, or at the next free place that is in view', () => {
  expect(place(300, 200)).toEqual([300, 200]);
  // Under the tool rail, or beyond an edge.
  expect(place(20, 200)).toEqual([148, 72]);
  expect(place(300, 560)).toEqual([172, 432]);

  // What feeds a node at the edge of the view stays on its left.
  expect(at(findFreeNodePlacement({ x: 20, y: 200 }, 100, 100, { feeds: true }))).toEqual([20, 200]);

  putCard('there', 300, 200);
  expect(place(300, 200)).toEqual([172, 72]);
  // What is on its way takes its place, too.
  coming = [{ x: 172, y: 72, width: 100, height: 100 }];
  expect(place(300, 200)).toEqual([300, 72]);
  // 14 around a card are kept free, and no more.
  expect(place(414, 200)).toEqual([414, 200]);
  expect(place(413, 200)).not.toEqual([413, 200]);
});

test('where all that is in view is taken, it lies as near as can be', () => {
  putCard('over the whole view', 0, 0, 800, 600);
  expect(place(300, 200)).toEqual([300, -184]);
  putCard('over every place around', -5000, -5000, 10_000, 10_000);
  expect(place(300, 200)).toEqual([5036, 200]);
  putCard('over everything', -50_000, -50_000, 100_000, 100_000);
  expect([place(300, 200), place(0, 900)]).toEqual([
    [300, 200],
    [92, 482],
  ]);
});

test('several nodes together lie right beside all that is in their way, on the nearest side', () => {
  const group = (x: number, y: number) => at(groupPlace({ x, y, width: 500.4, height: 300 }));
  expect(group(0, 0)).toEqual([0, 0]);
  putCard('wall', 100, 100, 400, 60);
  expect(group(0, 0)).toEqual([0, 196]);
  coming = [{ x: 0, y: 400.5, width: 50, height: 50 }];
  expect(group(0, 0)).toEqual([0, -236]);
  putCard('above', 0, -2000, 600, 1950);
  expect(group(0, 0)).toEqual([-437, 0]);
  expect(group(480, 0)).toEqual([536, 0]);
});

test('beside its source, a node keeps to the right, and else to a side that has room', () => {
  const source = putCard('source', 300, 200);
  const beside = (node: CanvasNode) => at(toolNodePlacement(node, 100, 100));
  expect(beside(source)).toEqual([422, 200]);
  setView({ x: -880, y: -400, scale: 3 });
  expect(beside(source)).toEqual([407.3, 200]);
  setView({ x: 0, y: 0, scale: 1 });
  putCard('on its right', 450, 150);
  expect(beside(source)).toEqual([300, 322]);
  // What is on its way takes its place, too.
  coming = [{ x: 300, y: 350, width: 100, height: 100 }];
  expect(beside(source)).toEqual([300, 78]);

  // Nothing is free: it is pulled into view all the same.
  const wide = putCard('wide', 0, 0, 790, 590);
  expect(beside(wide)).toEqual([684, 16]);
  wide.remove();
  expect(nodeVisualBox(wide)).toBeNull();
});

test('what is large comes close to its source, also where something small is in its way', () => {
  const source = putCard('source', 300, 200);
  const beside = (width: number) => at(nearestFreePlace({ x: 500, y: 200, width, height: 300 }, source));
  expect(beside(250)).toEqual([500, 200]);
  putCard('reaches into it', 410, 150, 100, 100);
  // As far from it as there is room in view.
  expect(beside(250)).toEqual([532, 200]);
  // There is no room in view: it stays on the right.
  expect(beside(900)).toEqual([560, 200]);
  setView({ x: -5000, y: 0, scale: 1 });
  expect(beside(250)).toEqual([560, 200]);
  // Where nothing near is free, it goes no farther than it has to.
  putCard('all around', 0, -500, 3000, 2000);
  expect(beside(250)).toEqual([-286, 200]);
});

test('a place that is meant for a node is left only for what lies there, or will', () => {
  const meant = (x: number, y: number) => at(freePlaceAt({ x, y, width: 100, height: 100 }));
  putCard('there', 300, 200);
  expect([meant(401, 200), meant(20, 900)]).toEqual([
    [401, 200],
    [20, 900],
  ]);
  expect(meant(399, 200)).not.toEqual([399, 200]);
  coming = [{ x: 20, y: 900, width: 100, height: 100 }];
  expect(meant(20, 900)).not.toEqual([20, 900]);
});

test('no new node lies exactly on another one', () => {
  putCard('first', 300, 200);
  putCard('second', 340.4, 240);
  const fresh = putCard('new', 380, 280);
  expect(at(ownMiddle({ x: 350, y: 250 }, [fresh]))).toEqual([430, 330]);
  expect(at(ownMiddle({ x: 360, y: 250 }))).toEqual([360, 250]);
});
