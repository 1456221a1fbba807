import { composePromptSections } from '../../providers/prompts/sections';
import { renderWeatherPrompt } from '../../providers/prompts/weather';
import { findStylePreset } from '../recipes/design-modes';
import type { GeneratorParams } from '../recipes/generator-params';

const BLOCKS = { time: '时段', view: '外景', people: '人物', light: '光影' } as const;

/** What is asked for a picture that is made from words alone; `materials` is the text of the connected room's materials. */
export function buildTextToImagePrompt(params: GeneratorParams, words: string, materials = ''): string {
  const { engineId, model = '', weather = '晴天', aspect } = params;
  const preset = findStylePreset(params.styleId, 'space');
  const blocks = { ...preset.blocks, ...params.blocks };
  const scene = (Object.keys(BLOCKS) as (keyof typeof BLOCKS)[])
    .filter((key) => blocks[key])
    .map((key) => `${BLOCKS[key]}：${blocks[key]}`);
  return composePromptSections(engineId, model, 'text-to-image', [
    { title: '任务', value: words.trim(), priority: 130 },
    { title: '风格', value: params.styleName || preset.name, priority: 70 },
    {
      title: '天气',
      value: weather === '晴天' ? '晴天自然光，光线方向明确。' : renderWeatherPrompt(engineId, model, weather, false),
      priority: 100,
    },
    { title: '场景与氛围', value: scene.join('；'), priority: 60 },
    { title: '硬装约束', value: params.constraint, priority: 120 },
    { title: '画面比例', value: aspect === 'auto' ? '' : aspect, priority: 40 },
    {
      title: '画质',
      value: '写实室内摄影质感，光影柔和有层次，材质细节丰富，色彩过渡自然，无渲染感。',
      priority: 20,
    },
    { title: '材质', value: materials, priority: 110 },
  ]);
}
