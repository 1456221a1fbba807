/*
 * Chooses between a listed prompt and titled sections joined in the model's flavour, after
 * settling model and template from recipe, stored config and engine defaults.
 */
import { loadConfigs } from '../engine-configs';
import { engineOf, PROVIDERS } from '../registry/engines';
import { listedPrompt } from './listed-prompt';
import type { PromptRecipe } from './prompt-recipe';
import { composePromptSections, promptFlavorForModel } from './sections';
import { titledSections } from './titled-prompt';

/** The words in which an engine's model is asked for the rendering of a room. */
export function renderPrompt(id: string, recipe: PromptRecipe): string {
  const engine = engineOf(id) ?? PROVIDERS.dazevi;
  const config = loadConfigs()[id];
  // An empty string falls through as well as a missing value, which `??` would not allow.
  const model = recipe.model || config?.model || engine.model;
  const template = config?.template === 'banana' || config?.template === 'doubao' ? config.template : engine.template;
  const isListed = template === 'doubao' || promptFlavorForModel(id, model) === 'keyword';
  return isListed ? listedPrompt(recipe) : composePromptSections(id, model, 'render', titledSections(recipe));
}
