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
  /** The time of day, where it is another than the weather suggests. */
  time?: string;
}

export const LIGHT_PRESETS: readonly [LightPreset, ...LightPreset[]] = [
  {
    id: 'day',
    name: '自然日光',
    intensity: 65,
    temperature: 5600,
    softness: 55,
    direction: '窗侧主光',
    weather: '晴天',
  },
  {
    id: 'warm',
    name: '午后暖阳',
    intensity: 72,
    temperature: 4300,
    softness: 42,
    direction: '窗侧主光',
    weather: '晴天',
    time: '午后 · 慵懒',
  },
  {
    id: 'dusk',
    name: '黄昏氛围',
    intensity: 58,
    temperature: 3200,
    softness: 34,
    direction: '窗侧主光',
    weather: '黄昏',
  },
  {
    id: 'night',
    name: '夜景灯光',
    intensity: 52,
    temperature: 3000,
    softness: 22,
    direction: '重点照明',
    weather: '夜晚',
  },
  {
    id: 'soft',
    name: '柔光漫射',
    intensity: 46,
    temperature: 5000,
    softness: 86,
    direction: '顶面漫射',
    weather: '阴天',
  },
  {
    id: 'cinema',
    name: '电影对比',
    intensity: 78,
    temperature: 4600,
    softness: 18,
    direction: '双侧自然光',
    weather: '黄昏',
  },
];

/** The daylight that comes with a weather. */
const LIGHT_WEATHER_PRESETS: ReadonlyMap<string, Daylight> = new Map([
  ['晴天', { name: '自然日光', intensity: 68, temperature: 5600, softness: 45, direction: '窗侧主光' }],
  ['阴天', { name: '柔光漫射', intensity: 52, temperature: 6000, softness: 82, direction: '顶面漫射' }],
  ['雨天', { name: '冷调柔光', intensity: 45, temperature: 6200, softness: 78, direction: '窗侧主光' }],
  ['雪天', { name: '冷白漫射', intensity: 50, temperature: 6800, softness: 86, direction: '顶面漫射' }],
  ['黄昏', { name: '黄昏氛围', intensity: 62, temperature: 3600, softness: 38, direction: '窗侧主光' }],
  ['夜晚', { name: '夜景灯光', intensity: 45, temperature: 3000, softness: 25, direction: '重点照明' }],
]);

export const LIGHT_WEATHERS = [...WEATHER_CASCADE.keys()];

export const LIGHT_DIRECTIONS = ['窗侧主光', '顶面漫射', '双侧自然光', '重点照明', '逆光轮廓'] as const;

/** Whether the lamps of the room are lit. */
export const LIGHT_MODES = [
  { id: 'auto', name: '自动', summary: '灯光自动' },
  { id: 'on', name: '开启', summary: '灯光开' },
  { id: 'off', name: '关闭', summary: '灯光关' },
] as const;

export function lightPresetFor(id: string): LightPreset | undefined {
  return LIGHT_PRESETS.find((preset) => preset.id === id);
}

/** What a weather makes of the daylight. One that nobody knows is taken for a fine day. */
export function daylightIn(weather: string): Daylight | undefined {
  return LIGHT_WEATHER_PRESETS.get(weather) ?? LIGHT_WEATHER_PRESETS.get('晴天');
}
