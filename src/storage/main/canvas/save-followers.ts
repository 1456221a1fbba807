import type { CanvasState } from '../../../contract/canvas-state';

/** Is told of a canvas whose change has been written; `state` makes the whole state, so ask only when it is needed. */
export type SaveFollower = (projectPath: string, state: () => CanvasState) => void | Promise<void>;

const followers: SaveFollower[] = [];

/** Registers what happens after every save and compaction, under the project's lock. */
export function followCanvasSaves(run: SaveFollower): void {
  followers.push(run);
}

/** A follower that fails stops neither the save nor the others. */
export async function tellSaveFollowers(projectPath: string, state: () => CanvasState): Promise<void> {
  for (const run of followers) {
    try {
      await run(projectPath, state);
    } catch (failure) {
      console.warn('[save] a follower failed', failure);
    }
  }
}
