import type { AspectRatio, SizeTier } from '../registry/model-entry';

/** The longer side of a picture of each size. */
export const LONGER_SIDES: ReadonlyMap<string, number> = new Map([
  ['1K', 1024],
  ['1.5K', 1536],
  ['2K', 2048],
  ['4K', 4096],
]);

/** Width by height; 0 for what is no ratio, as `auto`. */
export function aspectValue(aspect: string): number {
  const [width = 0, height = 0] = aspect.split(':').map(Number);
  return height ? width / height || 0 : 0;
}

/** The offered aspect that a picture of this ratio would be changed least for. */
export function closestAspect(ratio: number, aspects: readonly AspectRatio[]): AspectRatio {
  let closest: AspectRatio = 'auto';
  let least = Number.POSITIVE_INFINITY;
  for (const aspect of aspects) {
    const value = aspectValue(aspect);
    const distance = Math.abs(Math.log(value / ratio));
    if (value === 0 || distance >= least) continue;
    closest = aspect;
    least = distance;
  }
  return closest;
}

/** The largest offered size that a picture fills; the smallest one when it fills none. `sizes` grow. */
export function closestSizeTier(width: number, height: number, sizes: readonly SizeTier[]): SizeTier {
  const offered = sizes.filter((size) => LONGER_SIDES.has(size));
  const filled = offered.findLast((size) => Number(LONGER_SIDES.get(size)) <= Math.max(width, height));
  return filled ?? offered[0] ?? 'auto';
}
