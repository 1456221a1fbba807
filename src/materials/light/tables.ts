import { WEATHER_CASCADE } from '../../generation/recipes/blocks';

/** The daylight of a room. */
export interface Daylight {
  name: string;
  /** In percent. */
  intensity: number;
  /** In kelvin. */
  temperature: number;
  /** Of the shadows, in percent. */
  softness: number;
  direction: string;
}

interface LightPreset extends Daylight {
  id: string;
  weather: string;
  /** The time of day, where that is not the one that goes with the weather. */
  time?: string;
}

export const LIGHT_PRESETS = [
  preset('day', '自然日光', 65, 5600, 55, '窗侧主光', '晴天'),
  { ...preset('warm', '午后暖阳', 72, 4300, 42, '窗侧主光', '晴天'), time: '午后 · 慵懒' },
  preset('dusk', '黄昏氛围', 58, 3200, 34, '窗侧主光', '黄昏'),
  preset('night', '夜景灯光', 52, 3000, 22, '重点照明', '夜晚'),
  preset('soft', '柔光漫射', 46, 5000, 86, '顶面漫射', '阴天'),
  preset('cinema', '电影对比', 78, 4600, 18, '双侧自然光', '黄昏'),
] as const satisfies readonly LightPreset[];

/** The daylight that each weather brings. */
const LIGHT_WEATHER_PRESETS: Readonly<Record<string, Daylight>> = {
  晴天: daylight('自然日光', 68, 5600, 45, '窗侧主光'),
  阴天: daylight('柔光漫射', 52, 6000, 82, '顶面漫射'),
  雨天: daylight('冷调柔光', 45, 6200, 78, '窗侧主光'),
  雪天: daylight('冷白漫射', 50, 6800, 86, '顶面漫射'),
  黄昏: daylight('黄昏氛围', 62, 3600, 38, '窗侧主光'),
  夜晚: daylight('夜景灯光', 45, 3000, 25, '重点照明'),
};

/** Those that generators know. */
export const LIGHT_WEATHERS = [...WEATHER_CASCADE.keys()];

export const LIGHT_DIRECTIONS = ['窗侧主光', '顶面漫射', '双侧自然光', '重点照明', '逆光轮廓'] as const;

export const LIGHT_MODES = [
  { id: 'auto', name: '自动' },
  { id: 'on', name: '开启' },
  { id: 'off', name: '关闭' },
] as const;

export function lightPresetFor(id: string): LightPreset | undefined {
  return LIGHT_PRESETS.find((each) => each.id === id);
}
