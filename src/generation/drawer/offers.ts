import { loadConfigs } from '../../providers/engine-configs';
import { getAspects } from '../../providers/registry/capabilities';
import { modelsForEngine } from '../../providers/registry/catalogue';
import { engineOf } from '../../providers/registry/engines';
import { dedupeModels, drawsWith, filterImageModels } from '../../providers/registry/model-lists';
import { realIdOf } from '../../providers/registry/model-names';
import { type SizeOption, sizeOptions } from '../../providers/registry/size-options';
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
  const { apiKey, model: own } = loadConfigs()[engineId] ?? {};
  const isUsable = (id: string) => drawsWith(engineId, id);
  const usual = engineOf(engineId)?.model ?? '';
  const set = realIdOf(own || usual, engineId);
  const configured = isUsable(set) ? set : usual;
  const known = modelsForEngine(engineId).map((name) => realIdOf(name, engineId));
  const listed = filterImageModels([...new Set(known)].filter(Boolean), engineId).filter(isUsable);
  const models = dedupeModels(listed, engineId, configured);
  const model = configured || recipe.model || models[0];
  const sizes = sizeOptions(engineId, model, { withRef: true });
  const aspects = getAspects(engineId, model);
  Object.assign(recipe, fittedToModel({ ...recipe, model }));
  return { models, sizes, aspects, hasKey: !!apiKey };
}
