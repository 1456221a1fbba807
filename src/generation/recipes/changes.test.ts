import { expect, test } from 'vitest';
import { applyDesignModeStyle } from './changes';
import { recipeDefaults } from './recipe';

test('a mode that is chosen again has the style that was chosen in it, with its scene', () => {
  const params = { ...recipeDefaults(), styleId: 'wabi', styleName: '侘寂' };
  expect(applyDesignModeStyle(params, 'visual').id).toBe('visual-editorial');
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
