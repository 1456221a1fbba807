import type { CanvasNode, SharpEdge } from '../canvas-node';
import { picturesOf } from '../node-kinds';
import type { NearPlan } from './plan-types';
import { LARGEST_THUMB } from './qualities';

const EDGES: readonly (typeof LARGEST_THUMB | SharpEdge)[] = [LARGEST_THUMB, 2048, 4096, 8192, 16384, 32768];

/** A picture that is enlarged by no more than this still looks sharp. */
const ENLARGED = 1.25;

/** Originals with more pixels are not decoded for this: half a gigabyte would be needed for a moment. */
const MOST_PIXELS = 2 ** 27;

/**
 * Gives the few pictures that fill the view what their pixels on the screen ask for, the nearest to the middle first, as
 * far as `bytes` reach: plans and long screenshots can be read.
 */
export function sharpen(plans: readonly NearPlan[], bytes: number): void {
  let left = bytes;
  const inView = plans.filter(({ isInView, quality }) => isInView && quality === LARGEST_THUMB);
  for (const plan of inView.toSorted((one, other) => one.distance - other.distance)) {
    const full = originalSide(plan.node);
    const pixels = Math.min(full, plan.pixels);
    const wanted = kept(plan.node, EDGES.find((edge) => edge * ENLARGED >= pixels) ?? LARGEST_THUMB);
    const cost = (edge: number) => 4 * plan.slimness * Math.max(0, Math.min(edge, full) ** 2 - LARGEST_THUMB ** 2);
    plan.quality = EDGES.findLast((edge) => edge <= wanted && cost(edge) <= left) ?? LARGEST_THUMB;
    left -= cost(plan.quality);
  }
}

/** A user zooms out only to look closer again: what is a little too sharp stays. */
function kept({ vdLodQuality: shown }: CanvasNode, needed: number): number {
  return shown === needed * 2 ? shown : needed;
}

/** The longer side of the original; 0 for one that must stay as it is. */
function originalSide(node: CanvasNode): number {
  const { width = 0, height = 0 } = picturesOf(node)?.fullSize?.(node) ?? {};
  return width * height > MOST_PIXELS ? 0 : Math.max(width, height);
}
