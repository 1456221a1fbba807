import { clonePlain } from '../../contract/plain';
import type { LightConfig } from '../../providers/prompts/light';
import { graphInputNodeForPort, graphInputNodesForPort } from '../connected';
import type { GeneratorNode } from '../generator/generator-node';
import { generatorInputs } from '../inputs';
import { findStylePreset, normalizeDesignMode } from '../modes/design-modes';
import { WEATHER_CASCADE } from '../recipes/blocks';
import type { GeneratorParams } from './generator-params';
import { isParamNode } from './param-node';

/** What a connected parameter node sets, where it says something of it. The engine stays the generator's own. */
const TAKEN = [
  'model',
  'size',
  'aspect',
  'strength',
  'visualComposition',
  'visualWhitespace',
  'visualPalette',
  'visualPrompt',
] as const satisfies readonly (keyof GeneratorParams)[];

/** What a generator works by: its own parameters, those of a parameter node over them, and the light over these. */
export function effectiveGeneratorParams(generator: GeneratorNode): GeneratorParams {
  const params = { ...generator.vdParams };
  for (const source of graphInputNodesForPort(generator, 'params')) {
    if (isParamNode(source)) takeOver(params, source.vdParams);
  }
  const light = effectiveGeneratorLight(generator);
  if (!light) return params;
  const { time = params.blocks.time } = WEATHER_CASCADE.get(light.weather ?? '') ?? {};
  return {
    ...params,
    blocks: { ...params.blocks, time, light: light.name || '自然日光' },
    weather: light.weather || params.weather || '晴天',
  };
}

/** The light that is connected to a generator. */
export function effectiveGeneratorLight(generator: GeneratorNode): LightConfig | undefined {
  const source = graphInputNodeForPort(generator, 'light');
  return source && generatorInputs().light?.(source);
}

function takeOver(params: GeneratorParams, given: Partial<GeneratorParams>): void {
  const said = TAKEN.flatMap((name) => (given[name] ? [[name, given[name]]] : []));
  Object.assign(params, Object.fromEntries(said));
  // A parameter node always sets the mode, also by saying nothing of it.
  params.designMode = normalizeDesignMode(given.designMode);
  if (!given.styleId) return;
  params.styleId = given.styleId;
  params.styleName = given.styleName || params.styleName;
  const { blocks } = findStylePreset(given.styleId, params.designMode);
  if (blocks) params.blocks = clonePlain(blocks);
}
