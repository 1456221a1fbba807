import {
  NODE_SHELL_BORDER,
  NODE_SHELL_RADIUS,
  NODE_SHELL_SHADOW_BLUR,
  NODE_SHELL_SHADOW_OPACITY,
  NODE_SHELL_SHADOW_Y,
  SELECT_BLUE,
} from '../stage/constants';
import type { CardMark } from '../stage/node-looks';
import { drawCard, hitOutline } from '../stage/scene/card-drawing';
import { colorOf } from './tones';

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
  hitFunc: hitOutline,
  // The scene graph would draw each card a second time, to blend border and fill as one.
  perfectDrawEnabled: false,
};

/** How a border goes on, in lengths of line and gap. */
const [SOLID, DASHED] = [[], [6, 6]];

/** The border of every card, by what it has to tell: a fine line when nothing. */
export function cardOutline(mark?: CardMark): { stroke: string; strokeWidth: number; dash: number[] } {
  return { ...lineFor(mark), dash: mark === 'failed' ? DASHED : SOLID };
}

function lineFor(mark?: CardMark): { stroke: string; strokeWidth: number } {
  switch (mark) {
    case 'selected':
      return { stroke: SELECT_BLUE, strokeWidth: 4 };
    case 'anchor':
      return { stroke: '#E8C468', strokeWidth: 3.5 };
    case 'failed':
      return { stroke: colorOf('danger'), strokeWidth: 2.5 };
    case 'upscaled':
      return { stroke: SELECT_BLUE, strokeWidth: 2.5 };
    default:
      return { stroke: colorOf('line'), strokeWidth: NODE_SHELL_BORDER };
  }
}
