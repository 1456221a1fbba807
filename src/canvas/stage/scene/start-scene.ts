import { registerRuntimeStats } from '../../../shell/runtime-stats';
import { followMutations } from '../after-mutation';
import { followSceneSync, scheduleSceneSync } from '../schedulers';
import { followSelection, selection } from '../selection';
import { layers, transformer } from '../stage';
import { followView } from '../view/moments';
import { takeOverHitTests } from './hit-testing';
import { takeOverDrawing } from './redrawing';
import { isCulled, sceneStats, syncScene } from './scene-runtime';
import { withoutDrawing } from './without-drawing';

/** Keeps what is drawn, and what is found under the pointer, to what the user sees. */
export function startScene(): void {
  const { main } = layers();
  takeOverDrawing();
  takeOverHitTests(main);
  followView('settled', () => syncScene(), 'scene');
  followMutations('culling', syncScene);
  followSceneSync(syncScene);
  followSelection(() => {
    // Other pictures would lie over the handles, and take the pointer. Whoever puts the handles on them has them drawn.
    if (main.children.at(-1) !== transformer()) withoutDrawing(() => transformer().moveToTop());
    // A node can be selected in a list, wherever it lies.
    if (selection().some(isCulled)) scheduleSceneSync(0);
  });
  registerRuntimeStats(() => ({ culling: sceneStats() }));
}
