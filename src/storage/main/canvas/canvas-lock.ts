import { turnsByKey } from '../../../contract/turns';

/** Runs a task after all earlier ones of the same project, given by its `canvasKey`. */
export const { inTurn: withCanvasLock } = turnsByKey();
