import { $ } from '../page-elements';
import { remember, remembered } from '../remember';
import { updateDrawerOffsets } from './drawers';

/** The side of the canvas on which the tool rail floats. */
type RailPosition = 'left' | 'right' | 'top' | 'bottom';

const POSITIONS: readonly unknown[] = ['left', 'right', 'top', 'bottom'] satisfies RailPosition[];
const STORED = 'vd_rail_pos';

/** The position that the user has chosen; left at first. */
export function railPosition(): RailPosition {
  return valid(remembered(STORED));
}

/** Moves the rail, and remembers where it is. Whatever is no position counts as left. */
export function applyRailPosition(wanted: string | null): void {
  const position = valid(wanted);
  $('vd-rail')?.setAttribute('data-pos', position);
  remember(STORED, position);
  updateDrawerOffsets();
}

function valid(position: string | null): RailPosition {
  return isPosition(position) ? position : 'left';
}

function isPosition(value: unknown): value is RailPosition {
  return POSITIONS.includes(value);
}
