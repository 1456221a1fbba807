import { normalizeMode } from '../../providers/registry/model-tuning';
import { DESIGN_MODE_CONCEPT, type DesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { CONCEPT_REFERENCE } from './concept-prompt';

interface Refined {
  mode: DesignMode;
  params: GeneratorParams;
  hasStyleReference: boolean;
  /** It has been made here before. Whatever else is to be kept can be the user's own photograph. */
  isFinished: boolean;
  /** The others of its run go by its look. */
  isStyle?: boolean;
  /** What is to be different, one line each; empty ones are left out. */
  changes: readonly (string | undefined)[];
}

const VIEW = '机位、构图、空间结构与家具布置';

/** What is there already, and what of it stays. */
const DONE: Record<DesignMode, [what: string, kept: string]> = {
  space: ['效果图', VIEW],
  visual: ['视觉底图', VIEW],
  concept: ['概念效果图', VIEW],
  plan: ['平面表现图', '投影方式、户型、墙体、门窗与家具布置'],
};

/** What is asked for a picture that stays as it is but for what the user wants changed. It does not become one of another kind. */
export function refinedPrompt({ mode, params, hasStyleReference, isFinished, isStyle, changes }: Refined): string {
  const [what, kept] = DONE[mode];
  const look = hasStyleReference ? '' : '、材质、配色与表现风格';
  const asked = changes.filter(Boolean);
  const byReference = hasStyleReference && '图2提供的外观以图2为准';
  const byWords = asked.length > 0 && (hasStyleReference ? '另做以下修改' : '只做以下修改');
  const changed = [byReference, byWords].filter(Boolean).join('，');
  const [seen, wanted] = isFinished
    ? [`已经完成的${what}`, `${changed ? `${changed}，并` : '只'}提升清晰度与细节`]
    : ['原图', changed || `输出清晰的${what}`];
  return [
    `图1是${seen}${isStyle ? '，也是整组图的风格参考' : ''}${isFinished ? '，在它的基础上精修' : ''}：${kept}${look}都保持图1不变，${wanted}。`,
    hasStyleReference && mode === DESIGN_MODE_CONCEPT && CONCEPT_REFERENCE[normalizeMode(params.referenceMode)],
    ...asked,
    '不要生成尺寸标注、面积数字、房间文字、指北针、品牌或水印。',
  ]
    .filter(Boolean)
    .join('\n');
}
