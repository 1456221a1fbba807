import { canvasGlyphs } from './canvas';
import { commandGlyphs } from './commands';
import { interiorGlyphs } from './interior';
import { pictureGlyphs } from './pictures';
import { signGlyphs } from './signs';

/**
 * Every glyph by name: the elements of a drawing in a 24 × 24 view box, without a style of their own.
 *
 * How they are drawn, so that a new one sits well beside the others: one pen, 1.65 wide with round ends. A square
 * reaches from 4 to 20, a circle has a radius of 8.5 to 9, a sheet is 14 × 18; outer corners have a radius of 2.5.
 * Lines keep about 3.5 between them, or they run together at 15 pixels.
 */
export const ICONS = {
  ...signGlyphs,
  ...commandGlyphs,
  ...canvasGlyphs,
  ...pictureGlyphs,
  ...interiorGlyphs,
  text2img: interiorGlyphs.generate,
} as const;

export type IconName = keyof typeof ICONS;
