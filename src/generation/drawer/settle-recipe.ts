import { loadConfigs } from '../../providers/engine-configs';
import { getAspects } from '../../providers/registry/capabilities';
import { modelsForEngine } from '../../providers/registry/catalogue';
import { dedupeModels, drawsWith, filterImageModels } from '../../providers/registry/model-lists';
import { realIdOf } from '../../providers/registry/model-names';
import { type SizeOption, sizeOptions } from '../../providers/registry/size-options';
import { modelOfEngine } from '../../providers/settings/engine-model';
import { fittedToModel } from '../recipes/fitting';
import type { Recipe } from '../recipes/recipe';

/** What there is to choose from for a recipe. */
export interface Offers {
  /** Real ids. */
  models: string[];
  sizes: SizeOption[];
  aspects: readonly string[];
  /** The engine is set up. */
  hasKey: boolean;
}

/**
 * Answers what the recipe's engine offers, and keeps the recipe within that: its model is always the one of the engine's
 * settings, and a size or an aspect that the model does not make gives way to one that it does.
 */
export function settleRecipe(recipe: Recipe): Offers {
  const { engineId } = recipe;
  const configured = modelOfEngine(engineId);
  const known = modelsForEngine(engineId).map((name) => realIdOf(name, engineId));
  const listed = filterImageModels([...new Set(known)].filter(Boolean), engineId).filter((id) =>
    drawsWith(engineId, id),
  );
  const models = dedupeModels(listed, engineId, configured);
  const model = configured || recipe.model || models[0];
  const sizes = sizeOptions(engineId, model, { withRef: true });
  const aspects = getAspects(engineId, model);
  Object.assign(recipe, fittedToModel({ ...recipe, model }));
  return { models, sizes, aspects, hasKey: !!loadConfigs()[engineId]?.apiKey };
}
