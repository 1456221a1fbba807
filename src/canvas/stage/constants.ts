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

const NODE_FOOTER_BOTTOM_PAD = 10;
const NODE_FOOTER_TEXT_HEIGHT = 13;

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

/** Where a card's footer text begins, measured from the card's top. */
export function nodeFooterTextY(cardHeight: number, textHeight = NODE_FOOTER_TEXT_HEIGHT): number {
  return Math.max(0, cardHeight - NODE_FOOTER_BOTTOM_PAD - textHeight);
}
