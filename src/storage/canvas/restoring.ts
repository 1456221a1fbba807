import { afterMutation } from '../../canvas/engine/after-mutation';
import { type CanvasNode, nodeKind } from '../../canvas/engine/node-kinds';
import { nodes, rebuildNodeIndex } from '../../canvas/engine/node-list';
import { type ProjectScope, projectScope } from '../../canvas/engine/project-scope';
import type { CanvasState } from '../../contract/canvas-state';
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
  const earlier = nodes.map(({ sceneNode }) => sceneNode);
  try {
    emptyCanvas();
    const isWhole = await buildScene(state, scope, ['anchor', 'rooms', 'materials', 'currentRoom']);
    if (isWhole) {
      keepTextures(earlier);
      afterMutation(message);
    }
    return isWhole;
  } catch (failure) {
    // Half a canvas must not be saved over the whole one.
    if (scope.isOpen()) failCanvas(scope.project, failure);
    throw failure;
  }
}

/** Most pictures were on the canvas a moment ago; without this, all of them would go grey and come again. */
function keepTextures(earlier: readonly CanvasNode[]): void {
  const index = rebuildNodeIndex();
  for (const before of earlier) {
    const now = index.get(before.vdId);
    if (now?.type === before.vdType) nodeKind(now.type)?.takeTexture?.(now.sceneNode, before);
  }
}
