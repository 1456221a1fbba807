import { loadConfigs } from '../../providers/engine-configs';
import { PROVIDERS } from '../../providers/registry/engines';
import { remember, remembered } from '../../shell/remember';
import { type Recipe, recipeDefaults, USUAL_ENGINE } from './recipe';

const LAST_ENGINE = 'vd_recipe_engine';

/** The engines that can be asked for pictures. */
export function enginesWithKeys(): string[] {
  const configs = loadConfigs();
  return Object.entries(PROVIDERS).flatMap(([id, { image }]) => (image && configs[id]?.apiKey ? id : []));
}

/** Later runs of the application, and other projects, begin with the engine that was chosen last. */
export function rememberRecipeEngine(engineId: string): void {
  remember(LAST_ENGINE, engineId);
}

/** The recipe that everything begins with here: an engine with a key is taken. */
export function firstRecipe(): Recipe {
  const engines = enginesWithKeys();
  const wanted = [remembered(LAST_ENGINE) ?? '', USUAL_ENGINE, ...engines];
  return { ...recipeDefaults(), engineId: wanted.find((id) => engines.includes(id)) ?? USUAL_ENGINE };
}
