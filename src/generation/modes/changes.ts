import { clonePlain } from '../../contract/plain';
import type { GeneratorParams } from '../params/generator-params';
import {
  applyDesignModeStyle,
  DESIGN_MODE_VISUAL,
  findStylePreset,
  normalizeDesignMode,
  rememberDesignModeStyle,
} from './design-modes';

type Params = Partial<GeneratorParams>;

/** The same parameters in another mode, with the style that was last chosen in it. */
export function withMode(params: Params, mode: string): Params {
  const [changed, designMode] = [clonePlain(params), normalizeDesignMode(mode)];
  applyDesignModeStyle(changed, designMode);
  const isSquare = designMode === DESIGN_MODE_VISUAL && (params.aspect ?? 'auto') === 'auto';
  return { ...changed, designMode, ...(isSquare && { aspect: '1:1' }) };
}

/** The same parameters in another style, with the scene that suits it. */
export function withStyle(params: Params, id: string): Params {
  const { id: styleId, name: styleName, blocks } = findStylePreset(id, params.designMode);
  const changed = { ...clonePlain(params), styleId, styleName, ...(blocks && { blocks }) };
  rememberDesignModeStyle(changed, params.designMode);
  return changed;
}

/** The style that is shown where the stored one is gone, with its scene; nothing where it is there. */
export function settledStyle({ styleId, designMode }: Params): Params {
  const { id, name, blocks } = findStylePreset(styleId, designMode);
  return id === styleId ? {} : { styleId: id, styleName: name, ...(blocks && { blocks: { ...blocks } }) };
}
