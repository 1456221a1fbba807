import { clonePlain } from '../../contract/plain';
import { lateWeather, WEATHER_CASCADE, WEATHERS } from '../../generation/recipes/blocks';
import { withStyle } from '../../generation/recipes/changes';
import type { GeneratorParams } from '../../generation/recipes/generator-params';
import { applyWeather, type Recipe } from '../../generation/recipes/recipe';
import { STYLE_PRESETS } from '../../generation/recipes/style-presets';
import type { Request } from '../intents/read-request';

type Looks = Request['looks'];

/**
 * A recipe, and in it what a request wants otherwise. Another style brings a scene of its own; where pictures have been made by
 * the recipe (`isMade`), theirs stays.
 */
export function wishedParams(recipe: Recipe, looks: Looks, keep: readonly string[], isMade: boolean): GeneratorParams {
  const { style, size, sharp, weather: _sky, ...scene } = looks;
  const preset = STYLE_PRESETS.find(({ name }) => name === style);
  const params = { ...clonePlain(recipe), ...(preset && withStyle(recipe, preset.id)) } as GeneratorParams;
  if (style) params.styleName = style;
  if (isMade) params.blocks = { ...params.blocks, ...recipe.blocks };
  const sky = skyOf(looks, params.weather);
  if (sky) applyWeather(params, sky);
  const light = !sky && [...WEATHER_CASCADE.values()].find(({ time }) => time === scene.time)?.light;
  params.blocks = { ...params.blocks, ...(light && { light }), ...scene };
  params.size = size ?? sharp ?? params.size;
  const kept = new Set([...(params.constraint ?? '').split('；'), ...keep]);
  params.constraint = [...kept].filter(Boolean).join('；');
  return params;
}

/**
 * Dusk and night are weathers, too, with rules of their own, which go before those of a grey day. By daylight, an earlier one
 * of them no longer holds.
 */
function skyOf({ weather, time }: Looks, before: string): string | undefined {
  const isOfDay = (each: string) => (WEATHERS as readonly string[]).includes(each);
  return lateWeather(time) ?? weather ?? (time && !isOfDay(before) ? WEATHERS[0] : undefined);
}
