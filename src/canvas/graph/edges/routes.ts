import { type Box, contains, rectIntersects, unionOf } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { areLinesStraight, type Curve, cubicPoint, curveBetween, curveTo, hullOf } from './curves';

/** The way of a line: curves of which each begins where the one before it ends. */
export type Route = readonly [Curve, ...Curve[]];

/** How far above or below a card a line runs along it. */
const BESIDE_CARD = 20;

/** A detour of so many units is better than to lead behind one card. */
const FAR = 5000;

/** So many points of a curve tell behind which cards it leads. */
const POINTS = 24;

/**
 * The way from one card to another. One that would come out behind others, as if it led on from them, runs in the gaps
 * between them, unless these lie so closely that it would come out behind as many there.
 */
export function routeBetween(from: Box, to: Box, others: readonly Box[] = []): Route {
  const direct = curveBetween(from, to);
  const { x1, y1, x2, y2 } = direct;
  const between = areLinesStraight() ? [] : others.filter(({ x, width }) => x >= x1 && x + width <= x2);
  const inTheWay = behind([direct], between);
  if (!inTheWay.length) return [direct];
  const curves: Curve[] = [];
  let at: Point = { x: x1, y: y1 };
  for (const column of inColumns(inTheWay)) {
    const row = unionOf(column) ?? { x: x1, width: 0 };
    const y = gapAlong(column, between, { from: at.y, to: y2 });
    const [enter, leave] = [
      { x: row.x, y },
      { x: row.x + row.width, y },
    ];
    curves.push(curveTo(at, enter), curveTo(enter, leave));
    at = leave;
  }
  const [first = direct, ...more] = [...curves, curveTo(at, { x: x2, y: y2 })];
  const around: Route = [first, ...more];
  return behind(around, between).length < inTheWay.length ? around : [direct];
}

/** From left to right, those together that stand above one another. */
function inColumns(cards: readonly Box[]): Box[][] {
  const columns: Box[][] = [];
  let right = Number.NEGATIVE_INFINITY;
  for (const card of cards.toSorted((one, other) => one.x - other.x)) {
    if (card.x < right) columns.at(-1)?.push(card);
    else columns.push([card]);
    right = Math.max(right, card.x + card.width);
  }
  return columns;
}

/** At what height a line passes a column of cards: where it meets the fewest others, on the shortest way. */
function gapAlong(column: readonly Box[], others: readonly Box[], way: { from: number; to: number }): number {
  const { x, width } = unionOf(column) ?? { x: 0, width: 0 };
  const costOf = (y: number) => {
    const met = others.filter((other) => rectIntersects(other, { x, y, width, height: 0 })).length;
    return met * FAR + Math.abs(y - way.from) + Math.abs(y - way.to);
  };
  const gaps = column.flatMap(({ y, height }) => [y - BESIDE_CARD, y + height + BESIDE_CARD]);
  return gaps.toSorted((one, other) => costOf(one) - costOf(other))[0] ?? way.from;
}

/** The cards behind which a route leads. */
function behind(route: Route, cards: readonly Box[]): Box[] {
  const near = cards.filter((card) => rectIntersects(card, hullOfRoute(route)));
  if (!near.length) return [];
  const points = route.flatMap((curve) =>
    Array.from({ length: POINTS + 1 }, (_, place) => cubicPoint(curve, place / POINTS)),
  );
  return near.filter((card) => points.some((point) => contains(card, point)));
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
