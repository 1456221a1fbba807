import { loadConfigs } from '../../providers/engine-configs';
import { PROVIDERS } from '../../providers/registry/engines';
import { type Recipe, recipeDefaults, USUAL_ENGINE } from './recipe';

/** The engines that can be asked for pictures. */
export function enginesWithKeys(): string[] {
  const configs = loadConfigs();
  return Object.entries(PROVIDERS).flatMap(([id, { image }]) => (image && configs[id]?.apiKey ? id : []));
}

/** The recipe that everything begins with here: nobody has chosen an engine yet, so that one with a key is taken. */
export function firstRecipe(): Recipe {
  const recipe = recipeDefaults();
  const engines = enginesWithKeys();
  const [engineId = USUAL_ENGINE] = engines;
  return engines.includes(USUAL_ENGINE) ? recipe : { ...recipe, engineId };
}
