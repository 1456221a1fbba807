import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { isRecord } from '../../contract/plain';
import { BLOCK_DEFS } from '../recipes/blocks';
import { type Recipe, sceneInWeather } from '../recipes/recipe';
import { STYLE_PRESETS } from '../recipes/style-presets';
import { isVariantNode } from '../variants/variant-node';
import { styleNameOf } from './rooms/room-facts';

type Preset = (typeof STYLE_PRESETS)[number];

/** A style brings the scene along that suits it. */
export function chooseStyle(recipe: Recipe, { id, name, blocks }: Preset): void {
  Object.assign(recipe, {
    styleId: id,
    styleName: name,
    blocks: sceneInWeather({ ...recipe.blocks, ...blocks }, recipe.weather),
  });
}

/** Takes over the style that a result was made in, and its scene. */
export function alignWith(recipe: Recipe, reference: CanvasNode): void {
  const styleName = styleNameOf(reference);
  const preset = STYLE_PRESETS.find(({ name }) => name === styleName);
  if (preset) chooseStyle(recipe, preset);
  else recipe.styleName = styleName;
  const made = isVariantNode(reference) ? reference.vdRecipe : {};
  const { blocks, weather } = made;
  for (const { key } of BLOCK_DEFS) {
    const value = isRecord(blocks) && blocks[key];
    if (typeof value === 'string') recipe.blocks[key] = value;
  }
  if (typeof weather === 'string' && weather) recipe.weather = weather;
}
