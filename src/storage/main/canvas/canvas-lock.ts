import { turnsByKey } from '../../../contract/turns';
import { canvasKey } from './canvas-paths';

const { inTurn } = turnsByKey();

/** Runs a task after all earlier ones of the same project. */
export function withCanvasLock<Result>(projectPath: string, task: () => Promise<Result>): Promise<Result> {
  return inTurn(canvasKey(projectPath), task);
}
