import { graphInputNodeForPort, graphInputNodesForPort } from '../../canvas/graph/connected';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { asRecord } from '../../contract/plain';
import type { LightConfig } from '../../providers/prompts/light';
import { generatorInputs } from '../inputs';
import { type RecipeBlocks, WEATHER_CASCADE, WEATHERS } from '../recipes/blocks';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_SPACE, findStylePreset, normalizeDesignMode } from '../recipes/design-modes';
import { fittedToModel, inMadeSize } from '../recipes/fitting';
import type { GeneratorParams } from '../recipes/generator-params';
import { isParamNode, type ParamNode } from '../recipes/param-node';
import { sceneInWeather, USUAL_ENGINE } from '../recipes/recipe';
import type { GeneratorNode } from './generator-node';

/** What a connected parameter node sets, where it says something of it. The engine stays the generator's own. */
const TAKEN = [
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
  const params = inMadeSize({ ...generator.vdParams, ...paramsFromNodes(generator) });
  // A free view offers nothing of a scene but its style.
  if (params.designMode === DESIGN_MODE_CONCEPT) {
    const { blocks } = findStylePreset(params.styleId, DESIGN_MODE_CONCEPT);
    Object.assign(params, { weather: WEATHERS[0], weatherChosen: false, blocks: { ...blocks } });
  }
  const light = effectiveGeneratorLight(generator);
  if (!light) return params;
  const isOfPhotograph = !generator.vdTextOnly && normalizeDesignMode(params.designMode) === DESIGN_MODE_SPACE;
  return {
    ...params,
    blocks: { ...params.blocks, ...sceneIn(light, isOfPhotograph), light: light.name || '自然日光' },
    weather: light.weather || params.weather || '晴天',
  };
}

/**
 * What a light says of the scene. A picture of the view speaks for itself, as does a photograph whose view is to stay: empty
 * words say nothing beside it.
 */
function sceneIn(light: LightConfig, isOfPhotograph: boolean): Partial<RecipeBlocks> {
  const { exterior, exteriorAffectLight, exteriorName, exteriorPrompt } = light;
  if (exterior?.src) return { view: '', ...(exteriorAffectLight === false ? timeIn(light) : { time: '' }) };
  const named = exteriorPrompt ? exteriorName : '';
  return { ...timeIn(light), ...(exteriorName && (named || isOfPhotograph) && { view: named }) };
}

function timeIn({ time, weather = '' }: LightConfig): Partial<RecipeBlocks> {
  const suggested = time ?? WEATHER_CASCADE.get(weather)?.time;
  return suggested === undefined ? {} : { time: suggested };
}

/** The parameter node that a generator is connected to. */
export function connectedParamNode(generator: CanvasNode): ParamNode | undefined {
  return graphInputNodesForPort(generator, 'params').find(isParamNode);
}

/** What a connected parameter node sets in the place of a generator's own parameters. */
export function paramsFromNodes(generator: CanvasNode): Partial<GeneratorParams> {
  const given = connectedParamNode(generator)?.vdParams;
  if (!given) return {};
  const { styleId, styleName, model, engineId = USUAL_ENGINE } = given;
  const own: Partial<GeneratorParams> = asRecord(generator.vdParams);
  // An engine knows the models of another one under other names, or not at all.
  const isSameEngine = engineId === (own.engineId ?? USUAL_ENGINE);
  const by = { engineId: own.engineId, model: (isSameEngine && model) || own.model };
  // It always sets the mode, also by saying nothing of it.
  const designMode = normalizeDesignMode(given.designMode);
  const { blocks } = findStylePreset(styleId, designMode);
  const taken: Partial<GeneratorParams> = Object.fromEntries(
    TAKEN.flatMap((name) => (given[name] ? [[name, given[name]]] : [])),
  );
  const { engineId: _own, model: _working, ...fitted } = fittedToModel({ ...taken, ...by });
  return {
    ...fitted,
    designMode,
    ...(model && isSameEngine && { model }),
    ...(styleId && {
      styleId,
      ...(styleName && { styleName }),
      ...(blocks && { blocks: sceneInWeather(blocks, own) }),
    }),
  };
}

/** The light that is connected to a generator. What is made from words alone has no use for a picture of the view. */
export function effectiveGeneratorLight(generator: GeneratorNode): LightConfig | undefined {
  const light = connectedLight(generator);
  return light && generator.vdTextOnly ? { ...light, exterior: null } : light;
}

/** As its node sets it. */
export function connectedLight(generator: CanvasNode): LightConfig | undefined {
  const source = graphInputNodeForPort(generator, 'light');
  return source && generatorInputs().light?.(source);
}
