/*
 * Writes a style into a recipe in place, from a chosen preset or from a picture on the canvas. The
 * second way looks up a preset by the picture's style name and, if there is one, goes through the
 * first, then lays the stored scene over it.
 */
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { type Recipe, sceneInWeather } from '../recipes/recipe';
import { storedParams } from '../recipes/stored-params';
import { STYLE_PRESETS } from '../recipes/style-presets';
import { isVariantNode } from '../variants/variant-node';
import { styleNameOf } from './rooms/room-facts';

type Preset = (typeof STYLE_PRESETS)[number];

/** A style brings the scene along that suits it. */
export function chooseStyle(recipe: Recipe, { id, name, blocks }: Preset): void {
  Object.assign(recipe, {
    styleId: id,
    styleName: name,
    blocks: sceneInWeather({ ...recipe.blocks, ...blocks }, recipe),
  });
}

/** Takes over the style that a result was made in, and its scene. */
export function alignWith(recipe: Recipe, reference: CanvasNode): void {
  const styleName = styleNameOf(reference);
  const preset = STYLE_PRESETS.find(({ name }) => name === styleName);
  if (preset) chooseStyle(recipe, preset);
  else recipe.styleName = styleName;
  const { blocks, weather, weatherChosen } = storedParams(isVariantNode(reference) && reference.vdRecipe);
  // Has to follow chooseStyle, whose preset blocks would otherwise replace the stored ones.
  Object.assign(recipe.blocks, blocks);
  if (weather) Object.assign(recipe, { weather, weatherChosen });
}
