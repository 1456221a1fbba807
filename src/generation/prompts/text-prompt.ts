import { composePromptSections } from '../../providers/prompts/sections';
import { isNotable, weatherPromptRule } from '../../providers/prompts/weather';
import { DESIGN_MODE_SPACE, DESIGN_MODE_VISUAL, findStylePreset, normalizeDesignMode } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';
import { visualPrompt } from './visual-prompt';

const BLOCKS = { time: '时段', view: '外景', people: '人物', light: '光影' } as const;

/** Times without the light of a fine day, in fine weather too. */
const SUNLESS = /黄昏|夜晚|阴天/;

/** What is asked for a picture that is made from words alone, with those for the connected room's materials and its light. */
export function buildTextToImagePrompt(
  params: GeneratorParams,
  words: string,
  { materials = '', light = '' } = {},
): string {
  if (normalizeDesignMode(params.designMode) === DESIGN_MODE_VISUAL) {
    return visualPrompt(params, { subjects: 0, hasStyleReference: false, appearance: null, words: words.trim() });
  }
  const { engineId, model = '', weather = '晴天', aspect } = params;
  const preset = findStylePreset(params.styleId, DESIGN_MODE_SPACE);
  const blocks = { ...preset.blocks, ...params.blocks };
  const scene = (Object.keys(BLOCKS) as (keyof typeof BLOCKS)[])
    .filter((key) => blocks[key])
    .map((key) => `${BLOCKS[key]}：${blocks[key]}`);
  const sunlight = SUNLESS.test(blocks.time) ? '' : unsaid('晴天自然光，光线方向明确。');
  const asked = composePromptSections(engineId, model, 'text-to-image', [
    { title: '任务', value: words.trim(), priority: 130 },
    { title: '风格', value: unsaid(params.styleName || preset.name), priority: 70 },
    {
      title: '天气',
      value: isNotable(weather) ? weatherPromptRule(weather) : sunlight,
      priority: 100,
    },
    { title: '场景与氛围', value: scene.length ? unsaid(scene.join('；')) : '', priority: 60 },
    { title: '硬装约束', value: params.constraint, priority: 120 },
    { title: '画面比例', value: aspect === 'auto' ? '' : aspect, priority: 40 },
    {
      title: '画质',
      value: '写实室内摄影质感，光影柔和有层次，材质细节丰富，色彩过渡自然，无渲染感。',
      priority: 20,
    },
    { title: '材质', value: materials, priority: 110 },
  ]);
  return [asked, light].filter(Boolean).join('\n');
}

/** There always is a style with its scene, and the user may have written of others. */
function unsaid(usual: string): string {
  return `任务没有写明时，${usual}`;
}
