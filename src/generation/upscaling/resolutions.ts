export type Resolution = '1k' | '2k' | '4k';

export const RESOLUTIONS: readonly Resolution[] = ['1k', '2k', '4k'];

/** How many pixels the shorter side gets. */
export function hdEdgePixels(resolution: Resolution): number {
  return 1024 * Number(resolution[0]);
}

export function hdScaleLabel(resolution: Resolution): string {
  return `${resolution[0]}×`;
}
