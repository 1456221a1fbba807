/*
 * Numbers the selected nodes in the order in which the selection lists them. Each change of the
 * selection builds a new map and hands it to `showNumbers`; an empty map takes the badges away.
 */
import { paintPieces } from '../../cards/paint-pieces';
import { SELECT_BLUE } from '../../stage/constants';
import type { Badge } from '../../stage/node-looks';
import { followSelection, selection } from '../../stage/selection';
import { colorWithAlpha } from '../../stage/theme-colors';
import { showNumbers } from './numbers';

const MOST_NUMBERED = 24;

/** Of several selected nodes, each says which it is: the first picture is the reference for the second. */
export function startSelectionOrder(): void {
  const number = showNumbers(orderBadge);
  followSelection(() => {
    const selected = selection();
    // One node alone needs no number. Of 30, those after the 24th stay without one, though they
    // are still selected.
    const numbered = selected.length > 1 ? selected.slice(0, MOST_NUMBERED) : [];
    number(new Map(numbered.map((node, place) => [node, place + 1])));
  });
}

/**
 * Has no `tip`, so resting the pointer on it leaves the title empty.
 */
function orderBadge(number: number): Badge {
  const disc = { x: 0, y: 0, width: 20, height: 20, radius: 10 };
  return {
    side: 'left',
    width: 20,
    height: 20,
    inset: 6,
    draw(pen) {
      Object.assign(pen, { shadowColor: colorWithAlpha(SELECT_BLUE, 0.75), shadowBlur: 8 });
      paintPieces(pen, [{ ...disc, fill: SELECT_BLUE }], 1);
      // Only the disc glows; the border and the digit are painted after the glow is off.
      pen.shadowColor = 'transparent';
      const text = {
        ...disc,
        y: 4.5,
        text: `${number}`,
        size: 11,
        isBold: true,
        tone: 'accent-ink',
        align: 'center',
      } as const;
      paintPieces(pen, [{ ...disc, stroke: 'panel', strokeWidth: 1.5 }, text], 1);
    },
  };
}
