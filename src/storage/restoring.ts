import { afterMutation } from '../canvas/engine/after-mutation';
import { projectScope } from '../canvas/engine/project-scope';
import type { CanvasState } from '../contract/canvas-state';
import { failCanvas } from './loading';
import { buildScene, emptyCanvas } from './scene-building';
import { inTurn } from './turns';

/** Replaces everything on the open canvas with the content of a state. Saves wait until it is whole. */
export async function restoreState(state: CanvasState): Promise<void> {
  const scope = projectScope();
  if (!scope) return;
  const { project } = scope;
  await inTurn(project.path, async () => {
    if (!scope.isOpen()) return;
    try {
      emptyCanvas();
      if (await buildScene(state, scope, ['anchor', 'rooms', 'materials', 'currentRoom'])) afterMutation();
    } catch (failure) {
      // Half a canvas must not be saved over the whole one.
      if (scope.isOpen()) failCanvas(project, failure);
      throw failure;
    }
  });
}
