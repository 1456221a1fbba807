import { type Box, boxBetween, contains, rectIntersects } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';

/** A cubic curve in the world: where it begins and ends, and the points between that draw it to themselves. */
export interface Curve {
  x1: number;
  y1: number;
  c1x: number;
  c1y: number;
  c2x: number;
  c2y: number;
  x2: number;
  y2: number;
}

/** A curve leaves and reaches its ends level, at least for so long. */
const SHORTEST_HANDLE = 48;
const HANDLE = 0.48;

/** So many straight pieces are as good as a curve. */
const CHORDS = 96;

/** Among so many pieces of a curve, the one nearest to a point is looked for; in it, the point itself in so many steps. */
const PIECES = 28;
const STEPS = 16;

/** So many boxes hold a curve. */
const BOXES = 8;

/** The user's choice: a straight line is a curve whose points all lie on it. */
let isStraight = false;

export function drawStraightLines(straight: boolean): void {
  isStraight = straight;
}

export function areLinesStraight(): boolean {
  return isStraight;
}

/** The curve from the port on the right of one card to the one on the left of another. */
export function curveBetween(from: Box, to: Box): Curve {
  return curveTo({ x: from.x + from.width, y: from.y + from.height / 2 }, { x: to.x, y: to.y + to.height / 2 });
}

/** The curve from one point to another, level at both. */
export function curveTo({ x: x1, y: y1 }: Point, { x: x2, y: y2 }: Point): Curve {
  const across = x2 - x1;
  if (isStraight) {
    const [x, y] = [across / 3, (y2 - y1) / 3];
    return { x1, y1, c1x: x1 + x, c1y: y1 + y, c2x: x2 - x, c2y: y2 - y, x2, y2 };
  }
  const handle = Math.max(SHORTEST_HANDLE, HANDLE * Math.abs(across)) * (across >= 0 ? 1 : -1);
  return { x1, y1, c1x: x1 + handle, c1y: y1, c2x: x2 - handle, c2y: y2, x2, y2 };
}

/** The point of a curve at `t`, from 0 at its beginning to 1 at its end. */
export function cubicPoint({ x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: Curve, t: number): Point {
  const s = 1 - t;
  const [a, b, c, d] = [s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t];
  return { x: a * x1 + b * c1x + c * c2x + d * x2, y: a * y1 + b * c1y + c * c2y + d * y2 };
}

/** What lies between two points of a curve: a curve, too. */
export function partOf(curve: Curve, from: number, to: number): Curve {
  const [start, end] = [cubicPoint(curve, from), cubicPoint(curve, to)];
  const [leaving, arriving] = [directionAt(curve, from), directionAt(curve, to)];
  const third = (to - from) / 3;
  return {
    x1: start.x,
    y1: start.y,
    c1x: start.x + third * leaving.x,
    c1y: start.y + third * leaving.y,
    c2x: end.x - third * arriving.x,
    c2y: end.y - third * arriving.y,
    x2: end.x,
    y2: end.y,
  };
}

/** Where a curve leads at `t`, and how far it would go from there while `t` grows by 1. */
export function directionAt({ x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: Curve, t: number): Point {
  const s = 1 - t;
  const [a, b, c] = [3 * s * s, 6 * s * t, 3 * t * t];
  return {
    x: a * (c1x - x1) + b * (c2x - c1x) + c * (x2 - c2x),
    y: a * (c1y - y1) + b * (c2y - c1y) + c * (y2 - c2y),
  };
}

/** Where along a curve, from 0 to 1, it comes nearest to a point, however long it is. */
export function nearestTo(curve: Curve, { x, y }: Point): number {
  const distance = (t: number) => {
    const at = cubicPoint(curve, t);
    return (at.x - x) ** 2 + (at.y - y) ** 2;
  };
  let nearest = 0;
  let least = Number.POSITIVE_INFINITY;
  for (let piece = 0; piece <= PIECES; piece += 1) {
    const here = distance(piece / PIECES);
    if (here < least) [nearest, least] = [piece / PIECES, here];
  }
  let [from, to] = [Math.max(0, nearest - 1 / PIECES), Math.min(1, nearest + 1 / PIECES)];
  for (let step = 0; step < STEPS; step += 1) {
    const third = (to - from) / 3;
    if (distance(from + third) < distance(to - third)) to -= third;
    else from += third;
  }
  return (from + to) / 2;
}

/** The smallest and the largest value of one coordinate along a curve, given that of its four points. */
function cubicComponentBounds(p0: number, p1: number, p2: number, p3: number): [least: number, most: number] {
  const a = -p0 + 3 * p1 - 3 * p2 + p3;
  const b = 2 * (p0 - 2 * p1 + p2);
  const c = p1 - p0;
  const values = [p0, p3];
  for (const t of rootsOf(a, b, c)) {
    if (t <= 0 || t >= 1) continue;
    const s = 1 - t;
    values.push(s * s * s * p0 + 3 * s * s * t * p1 + 3 * s * t * t * p2 + t * t * t * p3);
  }
  return [Math.min(...values), Math.max(...values)];
}

export function edgeCurveBounds({ x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: Curve): Box {
  const [left, right] = cubicComponentBounds(x1, c1x, c2x, x2);
  const [top, bottom] = cubicComponentBounds(y1, c1y, c2y, y2);
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** A box that holds the whole curve, and some more: quicker to tell than its bounds. */
export function hullOf({ x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: Curve): Box {
  const [x, y] = [Math.min(x1, c1x, c2x, x2), Math.min(y1, c1y, c2y, y2)];
  return { x, y, width: Math.max(x1, c1x, c2x, x2) - x, height: Math.max(y1, c1y, c2y, y2) - y };
}

/** Boxes that hold a curve piece by piece: together much smaller than one around all of it. */
export function boxesAlong(curve: Curve): Box[] {
  return Array.from({ length: BOXES }, (_, place) => hullOf(partOf(curve, place / BOXES, (place + 1) / BOXES)));
}

/** Whether a straight line meets a box, one that ends inside included. */
function segmentIntersectsWorldBox(a: Point, b: Point, box: Box): boolean {
  if (contains(box, a) || contains(box, b)) return true;
  const { x, y, width, height } = box;
  const [right, bottom] = [x + width, y + height];
  const corners: Point[] = [
    { x, y },
    { x: right, y },
    { x: right, y: bottom },
    { x, y: bottom },
  ];
  return corners.some((corner, place) => cross(a, b, corner, corners[(place + 1) % 4] ?? corner));
}

export function edgeCurveIntersectsWorldBox(curve: Curve, box: Box): boolean {
  return (
    rectIntersects(edgeCurveBounds(curve), box) && someChord(curve, (a, b) => segmentIntersectsWorldBox(a, b, box))
  );
}

/** Whether a straight line crosses a curve. One that ends on it crosses it there, or goes on to do so in its next piece. */
export function edgeCurveCrosses(curve: Curve, from: Point, to: Point): boolean {
  return rectIntersects(hullOf(curve), boxBetween(from, to)) && someChord(curve, (a, b) => cross(a, b, from, to));
}

function someChord(curve: Curve, test: (from: Point, to: Point) => boolean): boolean {
  let from = cubicPoint(curve, 0);
  for (let chord = 1; chord <= CHORDS; chord += 1) {
    const to = cubicPoint(curve, chord / CHORDS);
    if (test(from, to)) return true;
    from = to;
  }
  return false;
}

function rootsOf(a: number, b: number, c: number): number[] {
  if (Math.abs(a) < 1e-9) return Math.abs(b) > 1e-9 ? [-c / b] : [];
  const discriminant = b * b - 4 * a * c;
  if (discriminant < 0) return [];
  const root = Math.sqrt(discriminant);
  return [(-b + root) / (2 * a), (-b - root) / (2 * a)];
}

/** Whether two lines cross, each with its ends on either side of the other. What lies on a line is on its left. */
function cross(a: Point, b: Point, c: Point, d: Point): boolean {
  return side(a, b, c) < 0 !== side(a, b, d) < 0 && side(c, d, a) < 0 !== side(c, d, b) < 0;
}

function side(a: Point, b: Point, point: Point): number {
  return (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);
}
