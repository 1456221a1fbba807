/*
 * Checks that a style brings its scene along when the mode or the style changes, and that a
 * weather the user has chosen outweighs the style's own time of day, for recipes with and without
 * a stored `weatherChosen`.
 */
import { expect, test } from 'vitest';
import { applyDesignModeStyle, withStyle } from './changes';
import { replaceRecipe } from './current-recipe';
import { graphParamsDefaults } from './defaults';
import type { GeneratorParams } from './generator-params';
import { applyWeather, type Recipe, recipeDefaults } from './recipe';
import { storedParams } from './stored-params';

test('a mode that is chosen again has the style that was chosen in it, with its scene', () => {
  const params = { ...recipeDefaults(), styleId: 'wabi', styleName: '侘寂' };
  expect(applyDesignModeStyle(params, 'visual').id).toBe('visual-editorial');
  // `applyDesignModeStyle` remembers the style under the mode still in `params`, so the mode is
  // changed only after the call.
  params.designMode = 'visual';
  Object.assign(params, { styleId: 'visual-brand', styleName: '品牌广告' });
  params.blocks.light = '逆光剪影';
  applyDesignModeStyle(params, 'space');
  expect(params).toMatchObject({
    styleId: 'wabi',
    styleName: '侘寂',
    blocks: { time: '清晨 · 柔光', light: '自然柔光' },
  });
  params.designMode = 'space';
  expect(applyDesignModeStyle(params, 'visual').name).toBe('品牌广告');
});

const inWeather = (weather: string) => {
  const recipe = recipeDefaults();
  applyWeather(recipe, weather);
  return recipe;
};
/** As earlier versions have stored it. */
const earlier = ({ weatherChosen: _unknown, ...recipe }: Recipe) => storedParams(recipe);

// The style `neoch` brings a dusk of its own, which stays where no weather was chosen; 晴天 turns it
// into noon only when it was picked.
test.each<[what: string, params: Partial<GeneratorParams>, time: string]>([
  ['nothing', recipeDefaults(), '黄昏 · 暖光'],
  ['晴天', inWeather('晴天'), '中午 · 晴朗'],
  ['雨天', inWeather('雨天'), '阴天 · 漫射'],
  ['nothing, in an earlier version,', earlier(recipeDefaults()), '黄昏 · 暖光'],
  ['晴天, in an earlier version,', earlier(inWeather('晴天')), '中午 · 晴朗'],
  ['雨天, in an earlier version,', earlier(inWeather('雨天')), '阴天 · 漫射'],
])('where the user has chosen %s as the weather, another style and new generators have its time', (_, params, time) => {
  const changed = withStyle(params, 'neoch');
  expect(changed.blocks?.time).toBe(time);
  // New generators take their scene from the live recipe.
  replaceRecipe(changed);
  expect(graphParamsDefaults().blocks.time).toBe(time);
});
