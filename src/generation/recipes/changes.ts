import { clonePlain } from '../../contract/plain';
import {
  DESIGN_MODE_CONCEPT,
  DESIGN_MODE_SPACE,
  DESIGN_MODE_VISUAL,
  findStylePreset,
  isDrawing,
  normalizeDesignMode,
} from './design-modes';
import type { GeneratorParams } from './generator-params';
import { sceneInWeather } from './recipe';
import type { StylePreset } from './style-presets';

type Params = Partial<GeneratorParams>;

/** The same parameters in another mode, with the style that was last chosen in it. */
export function withMode(params: Params, mode: string): Params {
  const [changed, designMode] = [clonePlain(params), normalizeDesignMode(mode)];
  applyDesignModeStyle(changed, designMode);
  return { ...changed, designMode, ...shapeFor(params, designMode) };
}

/** Graphic design begins with a square. What was chosen for rooms comes back with them. */
function shapeFor(params: Params, mode: string): Params {
  const { aspect = 'auto', spaceAspect } = params;
  const [wasVisual, isVisual] = [params.designMode, mode].map((each) => each === DESIGN_MODE_VISUAL);
  if (wasVisual === isVisual) return {};
  if (isVisual) return { spaceAspect: aspect, ...(aspect === 'auto' && { aspect: '1:1' }) };
  return spaceAspect ? { aspect: spaceAspect } : {};
}

/** The recipe of rooms after one of any mode was called: of another mode, it takes over what is chosen there for rooms as well. */
export function recipeOfRooms(present: Params, called: Params): Params {
  const { designMode, engineId, model, size, styleId = '' } = called;
  if (normalizeDesignMode(designMode) === DESIGN_MODE_SPACE) return called;
  const made = { ...present, ...(engineId && { engineId, model, size }) };
  return designMode === DESIGN_MODE_CONCEPT ? withStyle(made, styleId) : made;
}

/**
 * The same parameters where words are all that there is, and no picture to draw anew. How firmly rooms are kept, what a reference
 * gives and how many pictures come at once is of the drawing's own.
 */
export function forWordsAlone(params: Params): Params {
  if (!isDrawing(params.designMode)) return params;
  const { strength: _kept, referenceMode: _given, batch: _one, ...others } = withMode(params, DESIGN_MODE_SPACE);
  return others;
}

/** The same parameters in another style, with the scene that suits it and the weather. */
export function withStyle(params: Params, id: string): Params {
  const { id: styleId, name: styleName, blocks } = findStylePreset(id, params.designMode);
  const scene = blocks && { blocks: sceneInWeather(blocks, params) };
  const changed = { ...clonePlain(params), styleId, styleName, ...scene };
  rememberDesignModeStyle(changed, params.designMode);
  return changed;
}

/** The style that is shown where the stored one is gone, with its scene; nothing where it is there. */
export function settledStyle(params: Params): Params {
  const { id, name, blocks } = findStylePreset(params.styleId, params.designMode);
  return id === params.styleId
    ? {}
    : { styleId: id, styleName: name, ...(blocks && { blocks: sceneInWeather(blocks, params) }) };
}

/** Keeps the chosen style for when the mode is chosen again. All modes but the visual one share theirs. */
function rememberDesignModeStyle(params: Params, mode: unknown): void {
  const { styleId, styleName } = params;
  if (!styleId) return;
  const isVisual = normalizeDesignMode(mode) === DESIGN_MODE_VISUAL;
  params[isVisual ? 'visualStyleId' : 'spaceStyleId'] = styleId;
  if (styleName) params[isVisual ? 'visualStyleName' : 'spaceStyleName'] = styleName;
}

/** Brings back the style that was last chosen in a mode, or its first one. The caller changes the mode itself. */
export function applyDesignModeStyle(params: Params, next: unknown): StylePreset {
  rememberDesignModeStyle(params, params.designMode);
  const isVisual = normalizeDesignMode(next) === DESIGN_MODE_VISUAL;
  const preset = findStylePreset(isVisual ? params.visualStyleId : params.spaceStyleId, next);
  params.styleId = preset.id;
  params.styleName = preset.name;
  if (preset.blocks) params.blocks = sceneInWeather(preset.blocks, params);
  return preset;
}
