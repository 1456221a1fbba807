import { followMutations } from '../after-mutation';
import { followVisibility } from '../scene/scene-runtime';
import { followStageSize } from '../stage';
import { followView } from '../view/moments';
import { rafSync } from '../view/view';
import { followLearnedSizes } from './applying';
import { startCardPictures } from './card-pictures';
import { scheduleLodRefresh } from './planning';
import { followLodEnd } from './queue';
import { scheduleCoreThumbWarmup } from './warm-up';

/**
 * Keeps every picture as sharp as it is seen. Whenever that may have changed, a pass (planning.ts) asks which thumbnail
 * each node should show (texture-plan.ts), shows those that are in memory, and has the others loaded (queue.ts).
 */
export function startTextures(): void {
  startCardPictures();
  followView('settled', () => scheduleLodRefresh(30), 'textures');
  followVisibility(() => scheduleLodRefresh());
  followStageSize(() => scheduleLodRefresh(30));
  followLearnedSizes(rafSync);
  // While pictures were on their way, others may have come to be wanted.
  followLodEnd(() => scheduleLodRefresh());
  followMutations('textures', () => {
    scheduleLodRefresh(150);
    scheduleCoreThumbWarmup();
  });
}
