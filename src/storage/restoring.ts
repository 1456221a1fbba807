import { afterMutation } from '../canvas/engine/after-mutation';
import { type ProjectScope, projectScope } from '../canvas/engine/project-scope';
import type { CanvasState } from '../contract/canvas-state';
import { failCanvas } from './loading';
import { buildScene, emptyCanvas } from './scene-building';
import { inTurn } from './turns';

/** Replaces everything on the open canvas with the content of a state. Saves wait until it is whole. */
export async function restoreState(state: CanvasState): Promise<void> {
  const scope = projectScope();
  if (scope) await inTurn(scope.project.path, () => rebuildCanvas(scope, state));
}

/** The same for a task that has the project's turn. Answers false when the project has been left meanwhile. */
export async function rebuildCanvas(scope: ProjectScope, state: CanvasState, message?: string): Promise<boolean> {
  if (!scope.isOpen()) return false;
  try {
    emptyCanvas();
    const isWhole = await buildScene(state, scope, ['anchor', 'rooms', 'materials', 'currentRoom']);
    if (isWhole) afterMutation(message);
    return isWhole;
  } catch (failure) {
    // Half a canvas must not be saved over the whole one.
    if (scope.isOpen()) failCanvas(scope.project, failure);
    throw failure;
  }
}
