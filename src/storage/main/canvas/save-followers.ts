import type { CanvasState } from '../../../contract/canvas-state';
import { followersOf } from '../../../contract/followers';

const saves = followersOf<[projectPath: string, state: () => CanvasState]>('the canvas saves');

/**
 * Registers what happens after every save and compaction, under the project's lock. `state` makes the whole state, so ask
 * only when it is needed.
 */
export const followCanvasSaves = saves.follow;

export const tellSaveFollowers = saves.tellInTurn;

/**
 * Which canvas gives way to the other, when two computers have changed a project; or the latest one, as far as it can be
 * read, to its backup.
 */
export type Replaced = 'theirs' | 'ours' | 'latest';

type Keep = (projectPath: string, state: CanvasState, which: Replaced) => Promise<unknown>;

let keep: Keep = () => Promise.reject(new Error('nobody keeps it'));

/** Registers how a canvas is kept that gives way to another computer's, or that one's. It has the project's lock. */
export function keepReplacedCanvases(run: Keep): void {
  keep = run;
}

export const keepReplacedCanvas: Keep = (...replaced) => keep(...replaced);
