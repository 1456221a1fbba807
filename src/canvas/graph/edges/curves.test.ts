/*
 * Checks the geometry of edge curves on cards of 100 by 80, whose ports lie halfway down their
 * sides. Expected values come from simple arithmetic or from points sampled along the same curve.
 * The numbers hold for bent lines, the mode the module starts in; drawing straight ones is state
 * shared by the whole module.
 */
import { expect, test } from 'vitest';
import {
  boxesAlong,
  cubicPoint,
  curveBetween,
  edgeCurveBounds,
  edgeCurveCrosses,
  edgeCurveIntersectsWorldBox,
  nearestTo,
} from './curves';

const card = (x: number, y: number) => ({ x, y, width: 100, height: 80 });

test('a curve leaves its source on the right and enters its target on the left, however the two lie', () => {
  const handles = (x: number) => {
    const { x1, y1, c1x, c2x, x2, y2 } = curveBetween(card(0, 0), card(x, 200));
    expect([x1, y1, x2, y2]).toEqual([100, 40, x, 240]);
    return [c1x - x1, c2x - x2];
  };
  // A handle is 0.48 of the distance across, at least 48, and turns round when the target lies
  // behind: 1000 across gives 480, 0 gives 48, and -200 gives -96.
  expect(handles(1100)).toEqual([480, -480]);
  expect(handles(100)).toEqual([48, -48]);
  expect(handles(-100)).toEqual([-96, 96]);
});

test('the bounds of a curve are as wide as the curve itself', () => {
  // It swings out to the right and to the left on its way down.
  const curve = curveBetween(card(0, 0), card(100, 400));
  const points = Array.from({ length: 1001 }, (_, step) => cubicPoint(curve, step / 1000));
  const { x, y, width, height } = edgeCurveBounds(curve);
  expect(x).toBeCloseTo(Math.min(...points.map((point) => point.x)), 2);
  expect(x + width).toBeCloseTo(Math.max(...points.map((point) => point.x)), 2);
  expect([y, height]).toEqual([40, 400]);
  const parts = boxesAlong(curve);
  for (const { x, y } of points) {
    const holds = parts.some((box) => x >= box.x && y >= box.y && x <= box.x + box.width && y <= box.y + box.height);
    expect(holds, `${x} ${y}`).toBe(true);
  }
});

test('a box meets a curve that crosses it, touches nothing in the bend of one, and holds one that ends in it', () => {
  const curve = curveBetween(card(0, 0), card(700, 600));
  const meets = (x: number, y: number, size: number) =>
    edgeCurveIntersectsWorldBox(curve, { x, y, width: size, height: size });
  // The curve runs from (100, 40) to (700, 640) through (400, 340), which the first box holds. The
  // second lies within the bounds but off the curve, the third holds its beginning, and the last
  // is outside the bounds.
  expect([meets(390, 330, 20), meets(600, 50, 80), meets(90, 30, 20), meets(900, 0, 50)]).toEqual([
    true,
    false,
    true,
    false,
  ]);
});

test('the nearest point of a curve is found as well on one across the whole canvas', () => {
  const curve = curveBetween(card(0, 0), card(60_000, 20_000));
  for (const t of [0, 0.013, 0.35, 0.71, 1]) {
    const { x, y } = cubicPoint(curve, t);
    // The point asked for is 5 away from the curve, so the nearest one is at most 5 from it, and
    // at most 10 from where it started.
    const near = cubicPoint(curve, nearestTo(curve, { x, y: y + 5 }));
    expect(Math.hypot(near.x - x, near.y - y)).toBeLessThan(10);
  }
});

test('a straight line crosses a curve once, however it is cut into pieces', () => {
  const curve = curveBetween(card(0, 0), card(700, 0));
  // Answers the heights at which the crossing pieces end; `place` counts from the sliced list, so
  // it points at the height before `y`.
  const crossings = (...heights: number[]) =>
    heights.slice(1).filter((y, place) => edgeCurveCrosses(curve, { x: 400, y: heights[place] ?? 0 }, { x: 410, y }));
  expect([crossings(0, 100), crossings(0, 40, 100), crossings(0, 39.9, 40.1, 90), crossings(0, 39)]).toEqual([
    [100],
    [expect.any(Number)],
    [40.1],
    [],
  ]);
  // It passes height 40 too, but left of 100, where the curve begins.
  expect(edgeCurveCrosses(curve, { x: 50, y: 0 }, { x: 90, y: 100 })).toBe(false);
});
