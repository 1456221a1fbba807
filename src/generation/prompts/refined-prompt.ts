import { normalizeMode } from '../../providers/registry/model-tuning';
import { DESIGN_MODE_CONCEPT, DESIGN_MODE_SPACE, DESIGN_MODE_VISUAL, type DesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { CONCEPT_REFERENCE } from './concept-prompt';

interface Refined {
  mode: DesignMode;
  params: GeneratorParams;
  hasStyleReference: boolean;
  /** The others of its run go by its look. */
  isStyle?: boolean;
  /** What is to be different, one line each; empty ones are left out. */
  changes: readonly (string | undefined)[];
}

const VIEW = '机位、构图、空间结构与家具布置';

/** What is there already, what of it stays, and where the user has written what is to be different. */
const DONE: Record<Exclude<DesignMode, 'visual'>, [what: string, kept: string, words: keyof GeneratorParams]> = {
  space: ['效果图', VIEW, 'constraint'],
  concept: ['概念效果图', VIEW, 'conceptNote'],
  plan: ['平面表现图', '投影方式、户型、墙体、门窗与家具布置', 'planConstraint'],
};

/** What is asked for a picture that stays as it is but for what the user wants changed. It does not become one of another kind. */
export function refinedPrompt({ mode, params, hasStyleReference, isStyle, changes }: Refined): string {
  const [what, kept, field] = DONE[mode === DESIGN_MODE_VISUAL ? DESIGN_MODE_SPACE : mode];
  const words = params[field];
  const look = hasStyleReference ? '' : '、材质、配色与表现风格';
  const own = typeof words === 'string' && words.trim() ? `【补充要求】${words.trim()}` : '';
  const asked = [own, ...changes].filter(Boolean);
  return [
    `图1是已经完成的${what}${isStyle ? '，也是整组图的风格参考' : ''}，在它的基础上精修：${kept}${look}都保持图1不变，${asked.length ? '只做以下修改，并' : '只'}提升清晰度与细节。`,
    hasStyleReference && mode === DESIGN_MODE_CONCEPT && CONCEPT_REFERENCE[normalizeMode(params.referenceMode)],
    ...asked,
    '不要生成尺寸标注、面积数字、房间文字、指北针、品牌或水印。',
  ]
    .filter(Boolean)
    .join('\n');
}
