import { getRecipeSnapshot } from './current-recipe';
import { DESIGN_MODE_SPACE, findStylePreset } from './design-modes';
import type { GeneratorParams } from './generator-params';
import { recipeDefaults, sceneInWeather } from './recipe';

/**
 * What a new generator begins with: of the recipe that the user works with, how pictures are made, and what its own panel shows.
 * All else was wished for the pictures that the recipe was made for.
 */
export function graphParamsDefaults(): GeneratorParams {
  const { engineId, model, size, aspect, batch, strength, referenceMode, ...look } = getRecipeSnapshot();
  const { styleId, styleName, weather, weatherChosen } = look;
  const blocks = sceneInWeather(findStylePreset(styleId, DESIGN_MODE_SPACE).blocks ?? {}, look);
  const made = { engineId, model, size, aspect, batch, strength, referenceMode };
  const usual = recipeDefaults();
  const scene = { weather, weatherChosen, blocks: { ...usual.blocks, ...blocks } };
  return { ...usual, ...made, styleId, styleName, ...scene };
}
