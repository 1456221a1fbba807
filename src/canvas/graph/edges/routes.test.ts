/*
 * Samples points along routes between cards of one size and checks that none falls inside another
 * card, that both ends sit on their cards and that the curves join. Two layouts have rows of cards
 * with narrow gaps, the last a single card in the way.
 */
import { expect, test } from 'vitest';
import { contains } from '../../stage/view/boxes';
import { cubicPoint } from './curves';
import { pointAlong, routeBetween } from './routes';

const card = (x: number, y: number) => ({ x, y, width: 600, height: 400 });

test('a line to the second column runs between the rows, and behind no other result', () => {
  const source = card(0, 500);
  const results = [card(700, 0), card(1340, 0), card(700, 440), card(1340, 440), card(700, 880), card(1340, 880)];
  for (const target of results) {
    const others = results.filter((each) => each !== target);
    const route = routeBetween(source, target, results);
    expect([route.at(-1)?.x2, route.at(-1)?.y2]).toEqual([target.x, target.y + 200]);
    for (const curve of route) {
      for (let t = 0; t <= 1; t += 0.02) {
        const { x, y } = cubicPoint(curve, t);
        const behind = others.filter((each) => x > each.x && x < each.x + 600 && y > each.y && y < each.y + 400);
        expect(behind).toEqual([]);
      }
    }
  }
});

test('a line from a photograph runs around those that stand beside it, and around a panel, into its target', () => {
  // The panel spans -60 to 430, so the heights that clear the card beside the photograph by 20,
  // -20 and 420, would still lead into it: each column needs its own height.
  const [photo, beside, panel, result] = [card(0, 0), card(640, 0), { ...card(1400, -60), height: 490 }, card(2100, 0)];
  const others = [beside, panel, card(0, 440), card(640, 440), card(0, -440), card(640, -440)];
  const route = routeBetween(photo, result, [photo, result, ...others]);
  const points = Array.from({ length: 401 }, (_, step) => pointAlong(route, step / 400));
  expect(points.filter((point) => others.some((other) => contains(other, point)))).toEqual([]);
  expect([points[0], points.at(-1)]).toEqual([
    { x: 600, y: 200 },
    { x: 2100, y: 200 },
  ]);
});

test('what flows along a line goes on from one curve to the next', () => {
  const route = routeBetween(card(0, 0), card(1340, 0), [card(700, 0)]);
  expect(route).toHaveLength(3);
  const points = Array.from({ length: 201 }, (_, step) => pointAlong(route, step / 200));
  expect(points[0]).toEqual({ x: 600, y: 200 });
  expect(points.at(-1)).toEqual({ x: 1340, y: 200 });
  const steps = points
    .slice(1)
    .map(({ x, y }, place) => Math.hypot(x - (points[place]?.x ?? 0), y - (points[place]?.y ?? 0)));
  // The three chords add up to about 1065, some 5 units a step. The limit of 30 allows for uneven
  // speed within a curve, but not for a skipped one.
  expect(Math.max(...steps)).toBeLessThan(30);
});
