import { aliasOf } from '../../providers/registry/model-names';
import { conceptViewFor } from '../recipes/concept-views';
import { normalizeDesignMode } from '../recipes/design-modes';
import { planProjectionFor, planStyleFor } from '../recipes/plan-presets';
import { VISUAL_COMPOSITIONS } from '../recipes/style-presets';
import type { GeneratorNode } from './generator-node';

/** How much of a prompt is shown. */
const LONGEST_PROMPT = 22;

/** What a generator is set to, in a line. */
export function generatorSummary({ vdParams: params }: Pick<GeneratorNode, 'vdParams'>): string {
  const model = shownModel(params.model);
  switch (normalizeDesignMode(params.designMode)) {
    case 'plan':
      return [planProjectionFor(params.planProjection).name, planStyleFor(params).name, model].join(' · ');
    case 'visual':
      return ['视觉平面', params.visualComposition || VISUAL_COMPOSITIONS[0], model].join(' · ');
    case 'concept':
      return ['概念', conceptViewFor(params.conceptView).name, model].join(' · ');
    default:
      return [params.styleName || '室内方案', model].join(' · ');
  }
}

/** What a generator that makes pictures from words is set to, in a line. */
export function textToImageSummary({ vdPrompt, vdParams }: Pick<GeneratorNode, 'vdPrompt' | 'vdParams'>): string {
  const prompt = vdPrompt.trim();
  const shown = prompt.length > LONGEST_PROMPT ? `${prompt.slice(0, LONGEST_PROMPT)}…` : prompt;
  return ['文生图', shown || '未填写提示词', shownModel(vdParams.model)].join(' · ');
}

function shownModel(model?: string): string {
  return model ? aliasOf(model) : '未选模型';
}
