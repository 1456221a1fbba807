import { expect, test } from 'vitest';
import { openTestWindow } from '../../providers/test-window';
import { editedRecipe, getRecipeSnapshot, replaceRecipe } from './current-recipe';
import { applyWeather, curRecipeFrom, recipeDefaults } from './recipe';

openTestWindow();

test('a prompt reads the scene in a fixed order, and the rest in its own terms', () => {
  const { blocks, ...recipe } = recipeDefaults();
  const { light, time, ...others } = blocks;
  const read = curRecipeFrom({ ...recipe, blocks: { light, ...others, time }, referenceMode: 'mood' as never });
  expect(read.blocks.map(({ key }) => key)).toEqual(['time', 'view', 'people', 'light']);
  expect(read).toMatchObject({ strength: 0.85, model: '', referenceMode: 'material', structureLocked: false });
});

test('a weather brings its time and light along, one that suggests none leaves them', () => {
  const recipe = recipeDefaults();
  applyWeather(recipe, '雨天');
  expect(recipe.blocks).toMatchObject({ time: '阴天 · 漫射', light: '自然柔光', view: '小区园景' });
  applyWeather(recipe, '大雾');
  expect(recipe).toMatchObject({ weather: '大雾', blocks: { time: '阴天 · 漫射' } });
});

test('the live recipe is made when it is edited, and copies of it share nothing', () => {
  getRecipeSnapshot().blocks.time = '夜晚 · 灯光';
  expect(getRecipeSnapshot()).toEqual(recipeDefaults());
  editedRecipe().constraint = '保留壁炉';
  expect(getRecipeSnapshot().constraint).toBe('保留壁炉');
  replaceRecipe({ styleId: 'wabi', blocks: { time: '夜晚 · 灯光' } as never });
  expect(editedRecipe()).toMatchObject({
    constraint: '',
    styleId: 'wabi',
    blocks: { time: '夜晚 · 灯光', people: '无' },
  });
  replaceRecipe(null);
  expect(getRecipeSnapshot()).toEqual(recipeDefaults());
});
