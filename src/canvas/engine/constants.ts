/** The most entries that the undo stack keeps. */
export const MAX_UNDO = 50;

export const ZOOM_MIN = 0.05;
export const ZOOM_MAX = 3;

/** The colour of selection, marquee, transformer anchors and edges. */
export const SELECT_BLUE = '#83A0B2';

export const NODE_CARD_H = 408;
/** Result cards are never narrower. */
export const NODE_CARD_MIN_W = 300;

export const NODE_SHELL_RADIUS = 14;
export const NODE_SHELL_BORDER = 2;
export const NODE_SHELL_SHADOW_BLUR = 20;
export const NODE_SHELL_SHADOW_OPACITY = 0.18;
export const NODE_SHELL_SHADOW_Y = 6;

export const NODE_FOOTER_BOTTOM_PAD = 10;
export const NODE_FOOTER_TEXT_HEIGHT = 13;

/** Up to this many selected nodes glow strong, more glow weak. */
export const MULTI_GLOW_THRESHOLD = 4;

export const COLLAPSED_W = 320;
export const COLLAPSED_H = NODE_CARD_H;

/** Structure cameras of one generator. */
export const MAX_GENERATOR_CAMERAS = 4;
/** Floor inputs of one plan generator. */
export const MAX_PLAN_FLOORS = 5;

/** A port's size in screen pixels, whatever the zoom. */
export const PORT_SCREEN_W = 7;
export const PORT_SCREEN_H = 32;

/** A press becomes a drag once the pointer has moved this many pixels. */
export const DRAG_THRESHOLD = 4;

export interface GlowStyle {
  color: string;
  blur: number;
  opacity: number;
}

const IMAGE_GLOW: GlowStyle = { color: SELECT_BLUE, blur: 38, opacity: 0.78 };

/** The glow of a selected node by its kind. */
export const NODE_GLOW_STYLES: Readonly<Record<string, GlowStyle>> = {
  image: IMAGE_GLOW,
  variant: { color: '#B7A57A', blur: 32, opacity: 0.66 },
  generator: { color: '#6F9FBD', blur: 34, opacity: 0.74 },
  param: { color: '#8EA5B8', blur: 28, opacity: 0.64 },
  material: { color: '#79A68D', blur: 32, opacity: 0.68 },
  light: { color: '#D3A25C', blur: 34, opacity: 0.72 },
  tool: { color: '#8297BC', blur: 30, opacity: 0.66 },
  compare: { color: '#77A9B6', blur: 32, opacity: 0.68 },
  note: { color: '#9B94A9', blur: 30, opacity: 0.64 },
  layout: { color: '#AF91B8', blur: 32, opacity: 0.66 },
  soft: { color: '#C4917A', blur: 32, opacity: 0.66 },
  softplant: { color: '#BE8E76', blur: 34, opacity: 0.7 },
  error: { color: '#C96A5A', blur: 34, opacity: 0.74 },
  collapsed: { color: '#7F9AAA', blur: 30, opacity: 0.64 },
};

/** The glow of one kind; a kind without its own glows like an image. */
export function glowStyle(kind: string): GlowStyle {
  return NODE_GLOW_STYLES[kind] ?? IMAGE_GLOW;
}

/** Where a card's footer text begins, measured from the card's top. */
export function nodeFooterTextY(cardHeight: number, textHeight = NODE_FOOTER_TEXT_HEIGHT): number {
  return Math.max(0, cardHeight - NODE_FOOTER_BOTTOM_PAD - textHeight);
}
