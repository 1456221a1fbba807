import type { NodeRecord } from './canvas-state';

/** How a picture is seen where it is. The mirror acts first, along the picture's own sides. */
export interface Turned {
  /** In degrees, from 0 to below 360. */
  rotation: number;
  flipX: boolean;
  flipY: boolean;
}

/** An angle in degrees, from 0 to below 360. */
export function wholeTurn(rotation = 0): number {
  return ((rotation % 360) + 360) % 360 || 0;
}

/** Whether a picture is seen as it is stored. */
export function isUpright({ rotation, flipX, flipY }: Turned): boolean {
  return rotation === 0 && !flipX && !flipY;
}

/** How a node turns and mirrors its picture, from its record, in which anything can stand. */
export function recordedTurn({ rotation, sx = 1, sy = 1 }: NodeRecord): Turned {
  return { rotation: typeof rotation === 'number' ? wholeTurn(rotation) : 0, flipX: sx < 0, flipY: sy < 0 };
}
