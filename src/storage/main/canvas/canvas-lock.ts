import { turnsByKey } from '../turns';

/** Runs a task after all earlier ones of the same project, given by its `canvasKey`. */
export const withCanvasLock = turnsByKey();
