import type { CanvasState } from '../../../contract/canvas-state';
import { followersOf } from '../../../contract/followers';

const saves = followersOf<[projectPath: string, state: () => CanvasState]>('the canvas saves');

/**
 * Registers what happens after every save and compaction, under the project's lock. `state` makes the whole state, so ask
 * only when it is needed.
 */
export const followCanvasSaves = saves.follow;

export const tellSaveFollowers = saves.tellInTurn;

const replacements = followersOf<[projectPath: string, state: CanvasState]>('the canvases that give way');

/** Registers what becomes of a canvas that another program has written, under the project's lock, before it is replaced. */
export const followReplacedCanvases = replacements.follow;

export const tellOfReplaced = replacements.tellInTurn;
