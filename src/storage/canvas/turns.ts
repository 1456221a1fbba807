import { turnsByKey } from '../../contract/turns';

/**
 * Loads, restores and saves of one project, given by its folder, run one after another, in the order asked for. So a save
 * never sees a half-built canvas.
 */
export const { inTurn, isBusy } = turnsByKey();
