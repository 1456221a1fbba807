import { clonePlain } from '../../contract/plain';
import { DESIGN_MODE_SPACE, DESIGN_MODE_VISUAL, findStylePreset, isDrawing, normalizeDesignMode } from './design-modes';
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

/** What parameters of any mode say of rooms: how firmly these are kept, and what a reference gives, is each mode's own. */
export function forRooms(params: Params): Params {
  if (normalizeDesignMode(params.designMode) === DESIGN_MODE_SPACE) return params;
  const { strength: _ofMode, referenceMode: _too, ...others } = withMode(params, DESIGN_MODE_SPACE);
  // Drawings come one by one, without a choice.
  if (isDrawing(params.designMode)) delete others.batch;
  return others;
}

/** The same parameters where words are all that there is, and no picture to draw anew. */
export function forWordsAlone(params: Params): Params {
  return isDrawing(params.designMode) ? forRooms(params) : params;
}

/** The same parameters in another style, with the scene that suits it and the weather. */
export function withStyle(params: Params, id: string): Params {
  const { id: styleId, name: styleName, blocks } = findStylePreset(id, params.designMode);
  const scene = blocks && { blocks: sceneInWeather(blocks, params.weather) };
  const changed = { ...clonePlain(params), styleId, styleName, ...scene };
  rememberDesignModeStyle(changed, params.designMode);
  return changed;
}

/** The style that is shown where the stored one is gone, with its scene; nothing where it is there. */
export function settledStyle({ styleId, designMode, weather }: Params): Params {
  const { id, name, blocks } = findStylePreset(styleId, designMode);
  return id === styleId
    ? {}
    : { styleId: id, styleName: name, ...(blocks && { blocks: sceneInWeather(blocks, weather) }) };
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
  if (preset.blocks) params.blocks = sceneInWeather(preset.blocks, params.weather);
  return preset;
}
