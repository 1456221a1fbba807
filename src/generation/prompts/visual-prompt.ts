/*
 * Builds the prompt for a graphic base image, one line per section, from the panel's parameters
 * and the pictures that go along. Sections that do not apply become false or empty and are
 * filtered out before joining, so the order of the array is the order of the prompt.
 */
import type { ReferenceAppearance } from '../../providers/colours/appearance';
import { normalizeMode } from '../../providers/registry/model-tuning';
import { findStylePreset } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { VISUAL_COMPOSITIONS, VISUAL_WHITESPACES } from '../recipes/style-presets';
import { coloursOf } from './style-rules';

const NO_WHITESPACE: (typeof VISUAL_WHITESPACES)[number] = '无预留';

interface VisualFacts {
  /** How many pictures show what it is about. They come first. */
  subjects: number;
  /**
   * The text refers to it as appended after the subjects, without a number.
   */
  hasStyleReference: boolean;
  appearance: ReferenceAppearance | null;
  /** What is to be seen, where words say it. */
  words?: string;
}

/** What is asked for a base image of graphic design, to which the words come later. */
export function visualPrompt(
  params: GeneratorParams,
  { subjects, hasStyleReference, appearance, words = '' }: VisualFacts,
): string {
  const isMood = normalizeMode(params.referenceMode) === 'atmosphere';
  // Three subjects give 图1至图3. Zero also gives 图1, so what uses this must check `subjects` first.
  const named = subjects > 1 ? `图1至图${subjects}` : '图1';
  const { visualComposition, visualWhitespace, visualPalette, visualPrompt: wish, constraint } = params;
  // An empty choice falls back to the first entry; only the exact value of NO_WHITESPACE leaves
  // out the line on the text area.
  const whitespace = visualWhitespace || VISUAL_WHITESPACES[0];
  const reference = isMood
    ? '后附参考图只接管光影、色温、曝光、环境色和空气氛围；' +
      (subjects ? '保留主体及场景原有材质、纹理和表面颜色。' : '不要复制它的材质和主体。')
    : `后附用户风格参考图接管背景与场景表面的材质、颜色、纹理、灯光和视觉语言；${subjects ? `${named}主体的结构、材质、颜色和识别特征必须保持不变。` : ''}不得复制参考图中的文字、Logo、版式或具体主体。`;
  // A reference replaces the preset's style name, while a chosen palette still goes before the
  // reference's colours.
  return [
    '生成一张用于视觉平面设计的商业视觉底图，不是室内效果图。最终广告标题、正文、Logo、价格和二维码由排版软件添加，画面中不要生成任何正式文字或水印。',
    words && `画面内容：${words}`,
    subjects > 0 &&
      `${named}是产品、人物或画面主体基准，必须保持主体外观、结构、材质、颜色和识别特征，不得随意改造主体。`,
    hasStyleReference && reference,
    hasStyleReference && '视觉风格预设保持锁定，不再发送预设材质、配色或默认叙事。',
    coloursOf(normalizeMode(params.referenceMode), appearance),
    !hasStyleReference && `视觉风格：${findStylePreset(params.styleId, 'visual').name}。`,
    `构图方式：${visualComposition || VISUAL_COMPOSITIONS[0]}。`,
    whitespace !== NO_WHITESPACE && `文字安全区：${whitespace}，该区域保持干净完整，便于后期排版。`,
    visualPalette && `主色与色彩秩序：${visualPalette}${hasStyleReference ? '，优先于参考图的颜色' : ''}。`,
    wish && `补充视觉要求：${wish}`,
    constraint.trim() && `补充要求：${constraint.trim()}${subjects ? '（其中对主体的修改优先于以上限制）' : ''}`,
    '画面关系明确、层次干净、主体边缘完整，不出现文字乱码、品牌标识、边框水印或拼贴感。',
  ]
    .filter(Boolean)
    .join('\n');
}
