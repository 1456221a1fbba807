import { clamp } from '../../../contract/numbers';

/** Where in a panorama the user looks, in radians. */
export interface Look {
  /** How far it is turned to the left. */
  yaw: number;
  /** How far it looks up. */
  pitch: number;
  /** How much is seen from top to bottom. */
  fov: number;
}

/** Towards the middle of the picture. */
export const FRONT: Look = { yaw: 0, pitch: 0, fov: radians(72) };

const HIGHEST = radians(78);
const NEAREST = radians(42);
const FARTHEST = radians(105);
const NOTCH = radians(3);

/** How much a panorama on a card is turned for each unit that it is pulled. */
const TURN = 0.006;

/** After the picture has been pulled by so much to the right, and down. */
export function pulled({ yaw, pitch, fov }: Look, right: number, down: number, turn = TURN): Look {
  return { yaw: yaw + right * turn, pitch: clamp(pitch + down * turn, -HIGHEST, HIGHEST), fov };
}

export function nearer(look: Look, notches: number): Look {
  return { ...look, fov: clamp(look.fov - notches * NOTCH, NEAREST, FARTHEST) };
}

export function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}
