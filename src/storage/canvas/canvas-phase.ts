import { followersOf } from '../../contract/followers';
import type { ProjectRecord } from '../../contract/projects';

/** How far the canvas is with the project that it was asked to show. */
export type CanvasPhase =
  | { is: 'closed' }
  | { is: 'loading'; since: number }
  | { is: 'open' }
  /** Nothing of the project is on the canvas, and nothing is saved to it. */
  | { is: 'failed'; project: ProjectRecord; message: string };

let phase: CanvasPhase = { is: 'closed' };

const followers = followersOf('the canvas phase');

export function canvasPhase(): CanvasPhase {
  return phase;
}

export function enterPhase(next: CanvasPhase): void {
  phase = next;
  followers.tell();
}

/** `run` is called whenever the phase has changed. */
export const followPhase = followers.follow;
