/** All lengths on a card are in its own units. */
export const CARD_WIDTH = 430;
export const MARGIN = 12;
export const PICTURE_WIDTH = CARD_WIDTH - 2 * MARGIN;
