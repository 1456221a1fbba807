/*
 * Turns settled views, changes of visibility and mutations into requests for a texture refresh,
 * each kind with its own delay; mutations also ask for the warm-up.
 */
import { followMutations } from '../after-mutation';
import { followVisibility } from '../scene/scene-runtime';
import { followView } from '../view/moments';
import { scheduleLodRefresh } from './planning';
import { scheduleCoreThumbWarmup } from './warm-up';

/** Keeps every picture as sharp as it is seen. */
export function startTextures(): void {
  followView('settled', () => scheduleLodRefresh(30), 'textures');
  // Wrapped, so that nothing passed by the event can be taken for the delay.
  followVisibility(() => scheduleLodRefresh());
  followMutations('textures', () => {
    scheduleLodRefresh(150);
    scheduleCoreThumbWarmup();
  });
}
