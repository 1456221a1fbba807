import { type Box, sharedBox } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';

const RINGS = 12;
const STEP = 40;
const BELOW = 36;
const MOST_STEPS = 200;

/** Around the wished place, in steps. */
const AROUND = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [1, 1],
  [-1, 1],
  [0, -1],
] as const;

/** The nearest place at which a box lies on none of the others; below them all where it is crowded. */
export function findFreeWorldSpot({ x, y, width, height }: Box, occupied: readonly Box[]): Point {
  const under = (at: Point) => occupied.filter((other) => sharedBox({ ...at, width, height }, other));
  if (under({ x, y }).length === 0) return { x, y };
  for (let ring = 1; ring <= RINGS; ring++) {
    const step = STEP * ring;
    for (const [right, down] of AROUND) {
      const at = { x: x + right * step, y: y + down * step };
      if (under(at).length === 0) return at;
    }
  }
  const at = { x, y };
  for (let steps = 0; steps < MOST_STEPS; steps++) {
    const hit = under(at);
    if (hit.length === 0) break;
    at.y = Math.max(...hit.map((other) => other.y + other.height)) + BELOW;
  }
  return at;
}
