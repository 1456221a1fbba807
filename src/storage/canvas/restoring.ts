import { afterMutation, refreshCanvas } from '../../canvas/engine/after-mutation';
import { resetCanvasInputState } from '../../canvas/engine/input/input';
import { nodes } from '../../canvas/engine/node-list';
import { type ProjectScope, projectScope } from '../../canvas/engine/project-scope';
import { say } from '../../canvas/engine/say';
import { takeTextures } from '../../canvas/engine/textures/taking-over';
import { setView, shownView } from '../../canvas/engine/view/view';
import { attachNodeEntries, detachNodeEntries, disposeEntries } from '../../canvas/nodes/history/detached';
import { isArriving } from '../../canvas/nodes/import/arrivals';
import type { CanvasState } from '../../contract/canvas-state';
import { clonePlain, isRecord } from '../../contract/plain';
import { holdState, serialize } from './canvas-state';
import { buildScene, emptyCanvas } from './scene-building';
import { inTurn } from './turns';

/**
 * Replaces everything on the open canvas with the content of a state, and answers what was there; the undo steps stay.
 * Saves wait until it is whole. When that fails, the canvas is as it was before. Null when the canvas has to stay.
 */
export async function restoreState(state: CanvasState): Promise<CanvasState | null> {
  const scope = projectScope();
  if (!scope) return null;
  return inTurn(scope.project.path, async () => {
    // Those that are there already would go, and the others come all the same.
    if (isArriving()) {
      say('还有图片正在导入，完成后再撤销或重做', true);
      return null;
    }
    const earlier = clonePlain(serialize());
    return (await rebuildCanvas(scope, state)) ? earlier : null;
  });
}

/** The same for a task that has the project's turn. Answers false when the project has been left meanwhile. */
export async function rebuildCanvas(scope: ProjectScope, state: CanvasState, message?: string): Promise<boolean> {
  if (!scope.isOpen()) return false;
  const { earlier, putBack } = setCanvasAside();
  try {
    const isWhole = await buildScene(withAnchor(state), scope, ['anchor', 'rooms', 'materials', 'currentRoom']);
    if (isWhole) takeTextures(earlier.entries.map(({ item }) => item.sceneNode));
    disposeEntries(earlier);
    if (isWhole) afterMutation(message);
    return isWhole;
  } catch (failure) {
    if (scope.isOpen()) putBack();
    else disposeEntries(earlier);
    throw failure;
  }
}

/** Empties the canvas, whose nodes live on until they are put back or disposed of. */
function setCanvasAside() {
  // A node may be in the middle of a drag, which ends as a step of its own.
  resetCanvasInputState();
  const shown = shownView();
  const bringBackState = holdState();
  const earlier = detachNodeEntries(new Set(nodes.map(({ id }) => id)));
  emptyCanvas();
  const putBack = () => {
    emptyCanvas();
    setView(shown, 0);
    bringBackState();
    attachNodeEntries(earlier);
    refreshCanvas();
  };
  return { earlier, putBack };
}

/** Where no style anchor is stored, the reference of the current room is the anchor. */
function withAnchor(state: CanvasState): CanvasState {
  const { anchor, rooms, currentRoom } = state;
  const reference = currentRoom && isRecord(rooms) && Object.hasOwn(rooms, currentRoom) && rooms[currentRoom];
  return !anchor && isRecord(reference) && typeof reference.nodeId === 'string'
    ? { ...state, anchor: reference.nodeId }
    : state;
}
