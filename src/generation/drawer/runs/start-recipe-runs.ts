import { isImageNode } from '../../../canvas/kinds/image/image-node';
import { isRecord } from '../../../contract/plain';
import type { ErrorNode } from '../../../orders/failed/error-node';
import { registerRetries } from '../../../orders/retrying/retry';
import { hasKey, refuseWithoutKey } from '../../controls/ask-for-key';
import { chosenOutput } from '../../recipes/current-recipe';
import { fittedToModel } from '../../recipes/fitting';
import { type Recipe, wholeRecipe } from '../../recipes/recipe';
import { storedParams } from '../../recipes/stored-params';
import { runGenerate } from './run-generate';

/** Lets images be made anew by a recipe. */
export function startRecipeRuns(): void {
  registerRetries((cards, source) => {
    const recipe = cards[0] && recipeOf(cards[0]);
    if (!recipe || !isImageNode(source)) return null;
    const same = cards.filter((card) => JSON.stringify(recipeOf(card)) === JSON.stringify(recipe));
    const run = () => {
      const wanted = { ...adjusted(recipe), batch: same.length };
      return hasKey(wanted.engineId) ? runGenerate([source], wanted, same) : refuseWithoutKey(wanted.engineId);
    };
    return { cards: same, run };
  });
}

/** Whoever is told to try another engine chooses it in the drawer. */
function adjusted(recipe: Recipe): Recipe {
  const output = chosenOutput();
  return output && hasKey(output.engineId) ? fittedToModel({ ...recipe, ...output }) : recipe;
}

/** Null for a card that has come on another road: what a generator keeps lists the parts of its scene. */
function recipeOf({ vdRecipe: stored }: ErrorNode): Recipe | null {
  return isRecord(stored) && isRecord(stored.blocks) ? wholeRecipe(storedParams(stored)) : null;
}
