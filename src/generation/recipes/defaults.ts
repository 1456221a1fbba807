import { getRecipeSnapshot } from './current-recipe';
import type { GeneratorParams } from './generator-params';

/** What a new generator begins with: the recipe that the user works with. */
export function graphParamsDefaults(): GeneratorParams {
  return getRecipeSnapshot();
}
