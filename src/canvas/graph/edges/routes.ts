import { type Box, unionOf } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { areLinesStraight, type Curve, cubicPoint, curveBetween, curveTo, hullOf } from './curves';

/** The way of a line: curves of which each begins where the one before it ends. */
export type Route = readonly [Curve, ...Curve[]];

/** How far above or below a row of cards a line runs along it. */
const BESIDE_ROW = 20;

/**
 * The way from one card to another. One that would come out behind others of the same source, as if it led on from them,
 * runs between their rows.
 */
export function routeBetween(from: Box, to: Box, others: readonly Box[] = []): Route {
  const direct = curveBetween(from, to);
  const level = to.y + to.height / 2;
  const inTheWay = others.filter(
    ({ x, y, width, height }) => x >= direct.x1 && x + width <= to.x && y < level && y + height > level,
  );
  const row = unionOf(inTheWay);
  if (!row || areLinesStraight()) return [direct];
  const [above, below] = [row.y - BESIDE_ROW, row.y + row.height + BESIDE_ROW];
  const y = Math.abs(above - direct.y1) <= Math.abs(below - direct.y1) ? above : below;
  const [enter, leave] = [
    { x: row.x, y },
    { x: row.x + row.width, y },
  ];
  return [
    curveTo({ x: direct.x1, y: direct.y1 }, enter),
    curveTo(enter, leave),
    curveTo(leave, { x: direct.x2, y: direct.y2 }),
  ];
}

/** A box that holds all of a route. */
export function hullOfRoute([first, ...others]: Route): Box {
  const hull = hullOf(first);
  return unionOf([hull, ...others.map(hullOf)]) ?? hull;
}

/** The point of a route at `t`, from 0 at its beginning to 1 at its end. */
export function pointAlong(route: Route, t: number): Point {
  const lengths = route.map(({ x1, y1, x2, y2 }) => Math.hypot(x2 - x1, y2 - y1));
  let left = t * lengths.reduce((sum, length) => sum + length, 0);
  for (const [place, curve] of route.entries()) {
    const length = lengths[place] ?? 0;
    if (left <= length && length > 0) return cubicPoint(curve, left / length);
    left -= length;
  }
  return cubicPoint(route.at(-1) ?? route[0], 1);
}
