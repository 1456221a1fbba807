import { clamp } from '../../../contract/numbers';

/** What browsers say of one notch of a mouse's wheel. */
const NOTCH = 120;

/** Two fingers that are spread or closed by so much count as one notch. */
const PINCHED_NOTCH = 14;

/**
 * How many notches nearer a wheel has been turned, one at most. Touchpads send many small movements, and each counts for as
 * much as it is; one that goes sideways counts for nothing.
 */
export function wheelNotches(event: WheelEvent): number {
  // Fingers on a touchpad that are spread come as a wheel with Ctrl held, and say by how much.
  if (event.ctrlKey) return clamp(-event.deltaY / PINCHED_NOTCH, -1, 1);
  // How many pixels one notch scrolls differs from system to system; this does not.
  const turned = Math.abs('wheelDeltaY' in event ? Number(event.wheelDeltaY) : event.deltaY);
  return clamp((-Math.sign(event.deltaY) * turned) / NOTCH, -1, 1);
}
