import type { Size } from '../../canvas/stage/media/pictures';

/** All lengths on a card are in its own units. */
export const CARD_WIDTH = 430;
export const MARGIN = 12;
export const PICTURE_WIDTH = CARD_WIDTH - 2 * MARGIN;

/** How many pixels of a picture are one unit of the card that shows it whole. */
export function unitOn({ width, height }: Size, previewHeight: number): number {
  return Math.max(width / PICTURE_WIDTH, height / (previewHeight || PICTURE_WIDTH));
}
