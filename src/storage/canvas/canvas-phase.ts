import type { ProjectRecord } from '../../contract/projects';

/** How far the canvas is with the project that it was asked to show. */
export type CanvasPhase =
  | { is: 'closed' }
  | { is: 'loading' }
  | { is: 'open' }
  /** Nothing of the project is on the canvas, and nothing is saved to it. */
  | { is: 'failed'; project: ProjectRecord; message: string };

let phase: CanvasPhase = { is: 'closed' };

const followers: (() => void)[] = [];

export function canvasPhase(): CanvasPhase {
  return phase;
}

export function enterPhase(next: CanvasPhase): void {
  phase = next;
  for (const run of followers) run();
}

/** `run` is called whenever the phase has changed. */
export function followPhase(run: () => void): void {
  followers.push(run);
}
