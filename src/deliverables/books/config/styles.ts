import type { LayoutConfig } from './layout-config';

/** How the pages of a book look. */
export interface LayoutStyle {
  id: string;
  /** What the user calls it. */
  label: string;
  light: boolean;
  bg: string;
  ink: string;
  /** For what stands beside the text. */
  muted: string;
  hairline: string;
  /** Behind pictures that do not fill their place, and behind cards. */
  panel: string;
  accent: string;
  /** What the picture of a cover ends in where words stand on it. */
  heroTint: string;
}

/** In the order in which they are offered. */
export const LAYOUT_STYLE_DEFS = Object.freeze({
  editorial: {
    label: '杂志叙事',
    light: true,
    bg: '#f3eee5',
    ink: '#26231f',
    muted: '#67615a',
    hairline: 'rgba(38,35,31,.18)',
    panel: '#e7dfd3',
    accent: '#a47d51',
    heroTint: 'rgba(28,24,20,.38)',
  },
  minimal: {
    label: '画廊留白',
    light: true,
    bg: '#f8f8f6',
    ink: '#1e201f',
    muted: '#686b6a',
    hairline: 'rgba(30,32,31,.14)',
    panel: '#eceeed',
    accent: '#7d8b8c',
    heroTint: 'rgba(20,24,24,.24)',
  },
  warm: {
    label: '暖调样板',
    light: true,
    bg: '#f4ebe1',
    ink: '#2d2621',
    muted: '#6b594d',
    hairline: 'rgba(45,38,33,.16)',
    panel: '#e7d6c5',
    accent: '#a66845',
    heroTint: 'rgba(49,32,22,.34)',
  },
  noir: {
    label: '深色高定',
    light: false,
    bg: '#171715',
    ink: '#f3efe8',
    muted: '#aaa39a',
    hairline: 'rgba(243,239,232,.2)',
    panel: '#2b2a27',
    accent: '#c4a36a',
    heroTint: 'rgba(0,0,0,.52)',
  },
} satisfies Record<string, Omit<LayoutStyle, 'id'>>);

/** The style of a book. One that this version does not know is as light or as dark as the book says. */
export function layoutStyleMeta({ style = '', theme }: Partial<LayoutConfig> = {}): LayoutStyle {
  const id = isStyle(style) ? style : theme === 'dark' ? 'noir' : 'editorial';
  return { id, ...LAYOUT_STYLE_DEFS[id] };
}

function isStyle(id: string): id is keyof typeof LAYOUT_STYLE_DEFS {
  return Object.hasOwn(LAYOUT_STYLE_DEFS, id);
}
