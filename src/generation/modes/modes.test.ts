/*
 * Checks that stored modes, styles and plan presets that are no longer known fall back to existing
 * ones, and that each mode remembers the style chosen in it.
 */
import { expect, test } from 'vitest';
import { recipeDefaults } from '../recipes/recipe';
import { applyDesignModeStyle, designModeOfNode, findStylePreset, normalizeDesignMode } from './design-modes';
import { planColorPresetFor, planStyleFor } from './plan-presets';

// Modes are compared exactly, so "Visual" with a capital is unknown and becomes "space". A style
// of another mode counts as unknown too: "cream" is not found in "visual".
test.each([
  [normalizeDesignMode('Visual'), 'space'],
  [normalizeDesignMode(undefined), 'space'],
  [designModeOfNode({ vdGenerationContext: { designMode: 'plan' } }), 'plan'],
  [designModeOfNode({ vdParams: { designMode: '' }, vdLayout: { designMode: 'concept' } }), 'concept'],
  [designModeOfNode(null), 'space'],
  [findStylePreset('cream', 'visual').id, 'visual-editorial'],
  [findStylePreset('visual-brand', 'space').id, 'cream'],
  [planStyleFor({ planProjection: 'axonometric', planStyleId: 'plan-flat' }).id, 'axo-line'],
  [planStyleFor({ planProjection: 'unknown', planStyleId: 'plan-wood' }).id, 'plan-wood'],
  [planColorPresetFor({ planPaletteId: 'mist-blue' }).name, '雾霾蓝灰'],
  [planColorPresetFor('gone').id, 'ink-caramel'],
])('what is stored and no longer known falls back (%s)', (found, expected) => expect(found).toBe(expected));

test('a mode that is chosen again has the style that was chosen in it, with its scene', () => {
  const params = { ...recipeDefaults(), styleId: 'wabi', styleName: '侘寂' };
  expect(applyDesignModeStyle(params, 'visual').id).toBe('visual-editorial');
  // Set only after the call, in the order that withMode keeps as well: while a style is applied,
  // params still hold the mode that is being left.
  params.designMode = 'visual';
  Object.assign(params, { styleId: 'visual-brand', styleName: '品牌广告' });
  // Changed so that the return to 自然柔光 below shows that the scene comes back together with the
  // style.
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
