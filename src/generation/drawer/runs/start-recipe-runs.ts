import { isImageNode } from '../../../canvas/kinds/image/image-node';
import { say } from '../../../canvas/stage/say';
import { refuseIfBusy } from '../../../canvas/stage/work/node-work';
import { isRecord } from '../../../contract/plain';
import { removeErrorCards } from '../../../orders/failed/error-cards';
import type { ErrorNode } from '../../../orders/failed/error-node';
import { registerRetry } from '../../../orders/retrying/retry';
import { loadConfigs } from '../../../providers/engine-configs';
import { type Recipe, wholeRecipe } from '../../recipes/recipe';
import { runGenerate } from './run-generate';

/** Lets images be made anew by a recipe. */
export function startRecipeRuns(): void {
  registerRetry((card, source) => {
    const recipe = recipeOf(card);
    if (!recipe || !isImageNode(source)) return null;
    return () => {
      if (!loadConfigs()[recipe.engineId]?.apiKey) {
        say('请先在 设置 → 引擎 配置 Key，再重试', true);
        return;
      }
      if (refuseIfBusy(source)) return;
      const at = card.position();
      removeErrorCards((each) => each === card);
      return runGenerate([source], { ...recipe, batch: 1 }, at);
    };
  });
}

/** Null for a card that has come on another road: what a generator keeps lists the parts of its scene. */
function recipeOf({ vdRecipe: stored }: ErrorNode): Recipe | null {
  return isRecord(stored) && isRecord(stored.blocks) ? wholeRecipe(stored as Partial<Recipe>) : null;
}
