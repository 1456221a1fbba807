import { registerNodeKind } from '../canvas/engine/node-kinds';
import { registerRecipeEngine } from '../canvas/nodes/model-usage';
import { generatorKind } from './generator/generator-kind';
import { offerGenerators } from './generator/menu-entries';
import { paramKind } from './params/param-kind';
import { currentRecipe } from './recipes/current-recipe';

/** Lets the user make pictures from pictures and words, on the canvas. */
export function startGeneration(): void {
  registerNodeKind(generatorKind);
  registerNodeKind(paramKind);
  registerRecipeEngine(() => currentRecipe()?.engineId ?? '');
  offerGenerators();
}
