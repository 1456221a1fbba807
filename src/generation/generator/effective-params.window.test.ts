import { beforeEach, expect, test } from 'vitest';
import { graphInputSource } from '../../canvas/graph/connected';
import { connect, newGraphStore } from '../../canvas/graph/open-graph';
import { putCard } from '../../canvas/stage/test-canvas';
import { openFreshProject, openTestNodes } from '../../canvas/test-nodes';
import { saveConfig } from '../../providers/engine-configs';
import type { LightConfig } from '../../providers/prompts/light';
import { registerGeneratorInputs } from '../inputs';
import { buildParamGroup } from '../panels/param-kind';
import type { GeneratorParams } from '../recipes/generator-params';
import { startGeneration } from '../start-generation';
import { effectiveGeneratorParams } from './effective-params';
import { buildGeneratorGroup } from './generator-node';

openTestNodes();
startGeneration();

let light: LightConfig = {};
registerGeneratorInputs({ light: () => light });

beforeEach(() => {
  openFreshProject();
  saveConfig('volc', { apiKey: 'any', model: 'doubao-seedream-4-5-251128' });
  newGraphStore();
});

const OWN = {
  engineId: 'dazevi',
  model: 'own',
  strength: 40,
  weather: '晴天',
  blocks: { time: '早', view: '山景', people: '无', light: '亮' },
};

/** What a generator works by that says this, with a parameter node and a light connected that say that. */
function effective(own: object, given?: object, lit?: LightConfig): GeneratorParams {
  const generator = buildGeneratorGroup({ id: 'generator', type: 'generator', params: { ...OWN, ...own } });
  if (given) {
    buildParamGroup({ id: 'param', type: 'param', params: given });
    connect({ from: 'param', to: 'generator', port: 'params' });
  }
  if (lit) {
    light = lit;
    putCard('light', 0, 0, 9, 9, 'light');
    connect({ from: 'light', to: 'generator', port: 'light' });
  }
  return effectiveGeneratorParams(generator);
}

test.each<[own: object, given: object | undefined, lit: LightConfig | undefined, expected: object]>([
  [{}, undefined, undefined, OWN],
  // A parameter node always sets the mode, and nothing else that it does not say.
  [{ designMode: 'plan' }, {}, undefined, { ...OWN, designMode: 'space' }],
  [{}, { strength: 0, model: '' }, undefined, OWN],
  [{}, { engineId: 'dazevi', model: 'theirs' }, undefined, { engineId: 'dazevi', model: 'theirs' }],
  // What is ordered is what the generator's own model makes.
  [
    { engineId: 'volc', size: '1K' },
    { engineId: 'dazevi', model: 'nano-banana-pro', size: '4K', aspect: '2:1' },
    undefined,
    { engineId: 'volc', size: 'auto', aspect: 'auto' },
  ],
  [{ size: '4K' }, { engineId: 'dazevi', model: 'seedream-v5-pro' }, undefined, { size: 'auto' }],
  [{ size: '4K', model: 'seedream-v5-pro' }, undefined, undefined, { size: 'auto' }],
  // Where none has been chosen, the engine's own model is asked.
  [{ size: '4K', model: '' }, undefined, undefined, { size: 'auto' }],
  [{ engineId: 'volc', model: '', size: '4K' }, undefined, undefined, { size: '4K' }],
  [{ engineId: 'volc', model: undefined, size: '1K' }, undefined, undefined, { size: 'auto' }],
  // Another engine does not know the model.
  [{}, { engineId: 'volc', model: 'theirs' }, undefined, OWN],
  [{ engineId: 'custom' }, { model: 'theirs' }, undefined, { engineId: 'custom', model: 'own' }],
  [{ weather: '雨天' }, { styleId: 'wabi' }, undefined, { weather: '雨天', blocks: { time: '阴天 · 漫射' } }],
  // Chosen in an earlier version, which did not note that.
  [
    { blocks: { time: '中午 · 晴朗', light: '明亮通透' } },
    { styleId: 'wabi' },
    undefined,
    { blocks: { time: '中午 · 晴朗', view: '无外景' } },
  ],
  [{}, { styleId: 'wabi' }, undefined, { styleId: 'wabi', blocks: { time: '清晨 · 柔光', view: '无外景' } }],
  [
    {},
    { designMode: 'visual', styleId: 'visual-brand', styleName: '品牌' },
    undefined,
    { styleName: '品牌', blocks: OWN.blocks },
  ],
  // The light comes after it.
  [
    {},
    { styleId: 'wabi' },
    { name: '柔光漫射', weather: '雨天' },
    { weather: '雨天', blocks: { time: '阴天 · 漫射', light: '柔光漫射', view: '无外景' } },
  ],
  // Of a photograph, the view out of its windows stays.
  [{}, undefined, { exteriorName: '保留原图' }, { blocks: { view: '' } }],
  [{ designMode: 'concept' }, undefined, { exteriorName: '保留原图' }, { blocks: { view: '小区园景' } }],
  // Its panel shows no weather, and nothing else of a scene but the style.
  [{ designMode: 'concept', weather: '雨天', styleId: 'wabi' }, undefined, undefined, { blocks: { view: '无外景' } }],
  [{ weather: '雪天' }, undefined, { weather: '雨天' }, { weather: '雨天', blocks: { time: '阴天 · 漫射' } }],
  [{}, undefined, { weather: '沙尘' }, { weather: '沙尘', blocks: { time: '早', light: '自然日光' } }],
])('a generator with %o, parameters %o and light %o works by %o', (own, given, lit, expected) => {
  expect(effective(own, given, lit)).toMatchObject(expected);
});

test('the picture that a node works on is not its style reference', () => {
  const generator = buildGeneratorGroup({ id: 'generator', type: 'generator' });
  for (const port of ['style', 'structure']) {
    putCard(port, 0, 0, 9, 9, 'image');
    connect({ from: port, to: 'generator', port });
  }
  expect(graphInputSource(generator)?.vdId).toBe('structure');
});
