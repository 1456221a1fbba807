import type { Daylight } from './light-tables';

/** What can be seen out of the windows. */
export interface WindowView {
  id: string;
  name: string;
  /** What an engine is told of it; empty where everything stays as it is. */
  prompt: string;
  /** What stands there in any light and weather. */
  scenery?: string;
  /** Where the page finds its picture. */
  image?: string;
  /** What the room looks like with it. */
  profile?: Omit<Daylight, 'name'> & { weather: string };
  /** The ready-made light that is named with it. */
  lightPresetId?: string;
  /** The colours that stand for it until its picture is there, from the top. */
  preview: string;
}

const ORIGINAL: WindowView = { id: 'original', name: '保留原图', prompt: '', preview: '#e8e4dd, #cbd2d1' };

export const LIGHT_EXTERIOR_PRESETS: readonly WindowView[] = [
  ORIGINAL,
  {
    id: 'city-dusk',
    name: '城市暮色',
    prompt: '窗外为傍晚城市天际线，楼宇形成低对比剪影，天空由暖橙过渡到冷蓝，远景有少量柔和窗灯。',
    scenery: '城市天际线',
    image: pictureOf('city-dusk'),
    profile: { intensity: 56, temperature: 3600, softness: 38, direction: '窗侧主光', weather: '黄昏' },
    lightPresetId: 'dusk',
    preview: '#efb36f 0%, #c77d73 42%, #536278 72%, #263143 100%',
  },
  {
    id: 'mountain-mist',
    name: '山林薄雾',
    prompt: '窗外为层叠山林与薄雾，远景低对比、空气透视自然，植被颜色克制。',
    scenery: '层叠山林',
    image: pictureOf('mountain-mist'),
    profile: { intensity: 50, temperature: 6000, softness: 82, direction: '顶面漫射', weather: '阴天' },
    lightPresetId: 'soft',
    preview: '#dce4dc 0%, #9fb4a5 48%, #667f73 78%, #45594f 100%',
  },
  {
    id: 'ocean-noon',
    name: '海岸晴空',
    prompt: '窗外为明亮海岸与晴朗天空，海平线清楚，阳光通透。',
    scenery: '海岸与海平线',
    image: pictureOf('ocean-noon'),
    profile: { intensity: 70, temperature: 5600, softness: 46, direction: '窗侧主光', weather: '晴天' },
    lightPresetId: 'day',
    preview: '#cfe9f2 0%, #9ccedc 48%, #5fa2b3 70%, #d8c99f 72%, #bca777 100%',
  },
  {
    id: 'courtyard',
    name: '庭院绿植',
    prompt: '窗外为安静庭院与自然绿植，枝叶层次清楚，日光柔和。',
    scenery: '庭院与自然绿植',
    image: pictureOf('courtyard'),
    profile: { intensity: 64, temperature: 5000, softness: 62, direction: '窗侧主光', weather: '晴天' },
    lightPresetId: 'warm',
    preview: '#e8ead8 0%, #b8c79e 46%, #75906b 75%, #4b6652 100%',
  },
  {
    id: 'snow-peak',
    name: '雪山远峰',
    prompt: '窗外为冷调雪山与清透天空，远峰覆雪，空气通透，光线偏冷而克制。',
    scenery: '雪山远峰',
    image: pictureOf('snow-peak'),
    profile: { intensity: 58, temperature: 6800, softness: 78, direction: '顶面漫射', weather: '雪天' },
    lightPresetId: 'soft',
    preview: '#dce8ee 0%, #b6c9d4 45%, #7b96a7 68%, #f1f1ed 70%, #cfd9dd 100%',
  },
  {
    id: 'rain-night',
    name: '雨夜街景',
    prompt: '窗外为雨夜街景，湿润路面反射低饱和城市灯光，环境偏冷。',
    scenery: '城市街景',
    image: pictureOf('rain-night'),
    profile: { intensity: 44, temperature: 3800, softness: 30, direction: '重点照明', weather: '夜晚' },
    lightPresetId: 'night',
    preview: '#17232c 0%, #253a46 44%, #6e5d4f 65%, #1b2228 100%',
  },
];

/** The view of this id; what is there already for any other. */
export function lightExteriorPresetFor(id: string): WindowView {
  return LIGHT_EXTERIOR_PRESETS.find((view) => view.id === id) ?? ORIGINAL;
}

function pictureOf(id: string): string {
  return `assets/light-exterior/${id}.jpg`;
}
