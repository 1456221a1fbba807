/** The parts of a scene that can be chosen one by one, in the order in which a prompt names them. */
export const BLOCK_DEFS = [
  {
    key: 'time',
    name: '时段',
    values: ['清晨 · 柔光', '上午 · 明亮', '中午 · 晴朗', '午后 · 慵懒', '黄昏 · 暖光', '夜晚 · 灯光', '阴天 · 漫射'],
  },
  { key: 'view', name: '外景', values: ['城市天际线', '小区园景', '江景', '山景', '庭院景观', '无外景'] },
  { key: 'people', name: '人物', values: ['无', '一人', '两人', '三口之家', '孩童', '长者', '宠物', '朋友小聚'] },
  { key: 'light', name: '光影', values: ['电影级布光', '自然柔光', '明亮通透', '逆光剪影', '烛光氛围'] },
] as const;

type BlockKey = (typeof BLOCK_DEFS)[number]['key'];

/** What is chosen for each part. A light of its own gives `light` a name that is in no list. */
export type RecipeBlocks = Record<BlockKey, string>;

/** The weathers that the recipe panel offers. */
export const WEATHERS = ['晴天', '阴天', '雨天', '雪天'] as const;

/** What a weather suggests for the time and the light; the last two come from lights and generators. */
export const WEATHER_CASCADE: ReadonlyMap<string, Pick<RecipeBlocks, 'time' | 'light'>> = new Map([
  ['晴天', { time: '中午 · 晴朗', light: '明亮通透' }],
  ['阴天', { time: '阴天 · 漫射', light: '自然柔光' }],
  ['雨天', { time: '阴天 · 漫射', light: '自然柔光' }],
  ['雪天', { time: '清晨 · 柔光', light: '自然柔光' }],
  ['黄昏', { time: '黄昏 · 暖光', light: '电影级布光' }],
  ['夜晚', { time: '夜晚 · 灯光', light: '烛光氛围' }],
]);

/** Dusk and night are weathers, too: the one that has this time; nothing for any time of the day. */
export function lateWeather(time: string | undefined): string | undefined {
  const isOfDay = (each: string) => (WEATHERS as readonly string[]).includes(each);
  return [...WEATHER_CASCADE].find(([each, suggested]) => !isOfDay(each) && suggested.time === time)?.[0];
}

/** The weather that pictures come to have: in a fine one, a style can bring its own dusk along. */
export function weatherOf({ weather, blocks }: { weather?: string; blocks?: Partial<RecipeBlocks> }): string {
  return weather && weather !== WEATHERS[0] ? weather : (lateWeather(blocks?.time) ?? WEATHERS[0]);
}
