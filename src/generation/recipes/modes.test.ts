/*
 * Checks how stored modes, styles and palettes are read back: each row runs one lookup on a
 * possibly outdated value and compares the result with the fallback or the match expected.
 */
import { expect, test } from 'vitest';
import { designModeOfNode, findStylePreset, normalizeDesignMode } from './design-modes';
import { planColorPresetFor, planStyleFor } from './plan-presets';

// Matching is exact, so 'Visual' becomes 'space'. An empty designMode is passed over, which lets
// vdLayout decide.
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
