import { renderPrompt } from '../../providers/prompts/render-prompt';
import { BLOCK_DEFS } from '../recipes/blocks';
import { DESIGN_MODE_SPACE, findStylePreset } from '../recipes/design-modes';
import { curRecipeFrom, type Recipe } from '../recipes/recipe';
import { WORDS_FIRST } from './rules';

const DIVISION =
  '参考图分工（必须严格执行）：图1是结构基准，户型布局、墙体、门窗、梁柱、柜体、固定家具位置和相机角度必须与图1一致；图2是风格基准，只取其材质、表面质感、色彩倾向、灯光氛围和软装气质；风格只作用于看得见的表面，不得改变图1的门窗洞口、墙体、柜体和家具的几何形态；两者冲突时一律以图1为准。';

interface Given {
  /** Another picture says what the room is to look like. */
  hasStyleReference: boolean;
  /** A further one shows the materials. */
  hasMaterialSheet: boolean;
  /** The style in which that was made, if it is known. */
  styleOfReference?: string;
  /** What is asked for the materials of the room that the picture shows. */
  materialText: string;
}

/** What is asked for a picture that is made by a recipe. */
export function recipePrompt(
  recipe: Recipe,
  { hasStyleReference, hasMaterialSheet, styleOfReference, materialText }: Given,
): string {
  const styleName = recipe.styleName || findStylePreset(recipe.styleId, DESIGN_MODE_SPACE).name;
  // One in the same style and the recipe say the same.
  const leads = hasStyleReference && styleOfReference !== styleName;
  const asked = renderPrompt(recipe.engineId, {
    ...curRecipeFrom(recipe),
    styleName,
    structureLocked: hasStyleReference,
    isAmongOthers: hasMaterialSheet,
    styleReferenceFirst: leads,
    referenceMode: 'material',
  });
  const scene = leads && sceneBeside(recipe);
  // The reference would decide on all surfaces.
  const materials = hasStyleReference && materialText ? `【明确材质：高于参考图】${materialText}` : materialText;
  const words = recipe.constraint.trim() && WORDS_FIRST;
  return [hasStyleReference && DIVISION, asked, scene, materials, words].filter(Boolean).join('\n');
}

/** A reference shows how a room looks, and neither who is in it nor what lies outside: what the user has chosen of these is asked for. */
function sceneBeside({ styleId, blocks }: Recipe): string {
  const { blocks: usual } = findStylePreset(styleId, DESIGN_MODE_SPACE);
  const chosen = BLOCK_DEFS.filter(
    ({ key }) => (key === 'view' || key === 'people') && blocks[key] && blocks[key] !== usual?.[key],
  );
  return chosen.length
    ? `以下场景优先于以上限制：${chosen.map(({ key, name }) => `${name}：${blocks[key]}`).join('；')}。`
    : '';
}
