/*
 * Checks a recipe from its defaults to what a prompt reads, and how the live recipe and the last
 * chosen engine persist between calls. The tests share module state and storage, so their order
 * matters: the engine test expects no live recipe left over from the one before.
 */
import { expect, test, vi } from 'vitest';
import { saveConfig } from '../../providers/engine-configs';
import { openTestWindow } from '../../providers/test-window';
import { editedRecipe, getRecipeSnapshot, replaceRecipe } from './current-recipe';
import { rememberRecipeEngine } from './engines-with-keys';
import { applyWeather, curRecipeFrom, recipeDefaults } from './recipe';

openTestWindow();

test('a prompt reads the scene in a fixed order, and the rest in its own terms', () => {
  const { blocks, ...recipe } = recipeDefaults();
  const { light, time, ...others } = blocks;
  // Light comes first and time last here, yet the result follows BLOCK_DEFS. The unknown mode
  // 'mood' reads as 'material', and a strength of 85 becomes 0.85.
  const read = curRecipeFrom({ ...recipe, blocks: { light, ...others, time }, referenceMode: 'mood' as never });
  expect(read.blocks.map(({ key }) => key)).toEqual(['time', 'view', 'people', 'light']);
  expect(read).toMatchObject({ strength: 0.85, model: '', referenceMode: 'material', structureLocked: false });
});

test('a weather brings its time and light along, one that suggests none leaves them', () => {
  const recipe = recipeDefaults();
  applyWeather(recipe, '雨天');
  expect(recipe.blocks).toMatchObject({ time: '阴天 · 漫射', light: '自然柔光', view: '小区园景' });
  // No time or light belongs to this weather, so those of the rain stay.
  applyWeather(recipe, '大雾');
  expect(recipe).toMatchObject({ weather: '大雾', blocks: { time: '阴天 · 漫射' } });
});

test('the live recipe is made when it is edited, and copies of it share nothing', () => {
  // Writes into a throwaway copy; the next snapshot must still equal the defaults.
  getRecipeSnapshot().blocks.time = '夜晚 · 灯光';
  expect(getRecipeSnapshot()).toEqual(recipeDefaults());
  editedRecipe().constraint = '保留壁炉';
  expect(getRecipeSnapshot().constraint).toBe('保留壁炉');
  // Replacing does not merge with the edited recipe: the constraint is empty again, and people
  // comes from the defaults.
  replaceRecipe({ styleId: 'wabi', blocks: { time: '夜晚 · 灯光' } as never });
  expect(editedRecipe()).toMatchObject({
    constraint: '',
    styleId: 'wabi',
    blocks: { time: '夜晚 · 灯光', people: '无' },
  });
  replaceRecipe(null);
  expect(getRecipeSnapshot()).toEqual(recipeDefaults());
});

test('the engine that was chosen last is that of new recipes, also where the page has no room to store it', () => {
  saveConfig('volc', { apiKey: 'any' });
  saveConfig('runninghub', { apiKey: 'any' });
  // Nothing is remembered yet and the usual engine has no key, so the first engine with one is
  // taken.
  expect(getRecipeSnapshot().engineId).toBe('volc');
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  rememberRecipeEngine('runninghub');
  expect(getRecipeSnapshot().engineId).toBe('runninghub');
});
