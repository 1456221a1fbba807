import type { ImageSize } from '../../contract/image-header';
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { renderPrompt } from '../../providers/prompts/render-prompt';
import type { ReferenceMode } from '../../providers/registry/model-tuning';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_PLAN, findStylePreset, normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { planStyleFor } from '../recipes/plan-presets';
import { curRecipeFrom, USUAL_STRENGTH } from '../recipes/recipe';
import { conceptPromptText } from './concept-prompt';
import { planPromptText } from './plan-prompt';
import { WORDS_FIRST } from './rules';
import { ownWords } from './run-prompt';

const TAKING: Record<ReferenceMode, string> = {
  material:
    '【参考方式：材质+光影】由参考图接管材质、表面颜色、纹理、灯光和软装的表面气质；物理结构、吊顶和灯槽仍严格来自结构图。',
  atmosphere: '【参考方式：仅氛围】参考图只接管色温、曝光、环境色和光影氛围；结构图的材质、纹理和表面颜色保持不变。',
};

const REROLL_STRUCTURE_LOCK =
  '【物理结构锁定：最高优先级】墙体、门窗、梁柱、吊顶、灯带与灯槽位置、柜体与家具位置和相机角度只来自结构图，任何参考方式都不得改变；参考图中的吊顶格栅、线性灯、墙面线条或地面拼花绝不移植。';

const REROLL_MATERIAL_BOUNDARY =
  '【材质映射边界】参考图的材质只按结构图已有的物体类别套用，不新增参考图中的建筑造型或家具造型；地面的铺贴方向仍以结构图为准。';

/** What a reference of the user's own passes on to a single result that is made anew. */
export function referenceRules(taking: ReferenceMode, appearance: ReferenceAppearance | null): string {
  const colours = taking === 'material' ? appearance?.prompt : appearance?.atmospherePrompt;
  return [TAKING[taking], REROLL_STRUCTURE_LOCK, taking === 'material' && REROLL_MATERIAL_BOUNDARY, colours]
    .filter(Boolean)
    .join('\n');
}

/** The design prompt of a result of which no prompt is stored, in the mode that it was made in. */
export function designPromptFor(
  params: GeneratorParams,
  /** Of its materials and its light. */
  inputs: string,
  {
    styleReferenceFirst = false,
    projectLook = '',
    hasExterior = false,
    isLit = false,
    source = {} as Partial<ImageSize>,
  } = {},
): string {
  const mode = normalizeDesignMode(params.designMode);
  const referenceTakesOver = styleReferenceFirst;
  const behind = [inputs, ownWords({ params, mode }) && WORDS_FIRST];
  if (mode === DESIGN_MODE_PLAN) {
    return joined(planPromptText(params, planStyleFor(params), { referenceTakesOver, projectLook }), behind);
  }
  const preset = findStylePreset(params.styleId, mode);
  if (mode === DESIGN_MODE_CONCEPT) {
    return joined(conceptPromptText(params, preset, { referenceTakesOver, isLit, source }), behind);
  }
  const recipe = curRecipeFrom({
    ...params,
    styleName: styleReferenceFirst ? '参考图风格' : params.styleName || preset.name,
    blocks: { ...preset.blocks, ...params.blocks },
    strength: params.strength || USUAL_STRENGTH,
    structureLocked: styleReferenceFirst,
    styleReferenceFirst,
  });
  return joined(renderPrompt(params.engineId, { ...recipe, hasExterior }), behind);
}

function joined(design: string, behind: readonly string[]): string {
  return [design, ...behind].filter(Boolean).join('\n');
}
