import type { RecipeBlocks } from './blocks';

/** A style that a generator offers. Those of rooms bring the scene along that suits them. */
export interface StylePreset {
  id: string;
  name: string;
  blocks?: RecipeBlocks;
}

type Styles<Style extends StylePreset = StylePreset> = readonly [Style, ...Style[]];

/** For space renders and concept views. The first one begins every recipe. */
export const STYLE_PRESETS: Styles<Required<StylePreset>> = [
  { id: 'cream', name: '奶油风', blocks: { time: '中午 · 晴朗', view: '小区园景', people: '无', light: '自然柔光' } },
  {
    id: 'modern',
    name: '现代简约',
    blocks: { time: '上午 · 明亮', view: '城市天际线', people: '无', light: '明亮通透' },
  },
  { id: 'neoch', name: '新中式', blocks: { time: '黄昏 · 暖光', view: '小区园景', people: '无', light: '电影级布光' } },
  {
    id: 'italy',
    name: '意式轻奢',
    blocks: { time: '中午 · 晴朗', view: '城市天际线', people: '无', light: '电影级布光' },
  },
  { id: 'wabi', name: '侘寂', blocks: { time: '清晨 · 柔光', view: '无外景', people: '无', light: '自然柔光' } },
  {
    id: 'warm',
    name: '暖木居',
    blocks: { time: '黄昏 · 暖光', view: '小区园景', people: '两人', light: '电影级布光' },
  },
];

export const VISUAL_STYLE_PRESETS: Styles = [
  { id: 'visual-editorial', name: '杂志编辑' },
  { id: 'visual-minimal', name: '极简留白' },
  { id: 'visual-luxury', name: '高级精品' },
  { id: 'visual-brand', name: '品牌广告' },
  { id: 'visual-poster', name: '艺术海报' },
  { id: 'visual-product', name: '产品聚焦' },
];

export const VISUAL_COMPOSITIONS = ['主体居中', '左右分栏', '上下分层', '斜向动势', '满版特写', '自由构图'] as const;

/** The area that a visual base image keeps clean for later layout. */
export const VISUAL_WHITESPACES = ['上方留白', '下方留白', '左侧留白', '右侧留白', '四周留白', '无预留'] as const;
