import {
  NODE_SHELL_BORDER,
  NODE_SHELL_RADIUS,
  NODE_SHELL_SHADOW_BLUR,
  NODE_SHELL_SHADOW_OPACITY,
  NODE_SHELL_SHADOW_Y,
} from '../engine/constants';
import { drawCard, drawOutline } from '../engine/scene/card-drawing';
import { cssVar } from '../engine/theme-colors';

/** What every card looks like from outside: round corners, a fine border, a soft shadow. */
export const CARD_SHELL = {
  cornerRadius: NODE_SHELL_RADIUS,
  strokeWidth: NODE_SHELL_BORDER,
  shadowColor: '#000000',
  shadowBlur: NODE_SHELL_SHADOW_BLUR,
  shadowOpacity: NODE_SHELL_SHADOW_OPACITY,
  shadowOffsetX: 0,
  shadowOffsetY: NODE_SHELL_SHADOW_Y,
  sceneFunc: drawCard,
  hitFunc: drawOutline,
  // The scene graph would draw each card a second time, to blend border and fill as one.
  perfectDrawEnabled: false,
};

/** The colour of a card's border in the current theme. */
export function cardBorder(): string {
  return cssVar('--line', '#2b2b29');
}
