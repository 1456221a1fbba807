import { presenceOf } from '../../canvas/editing/history/detached';
import { afterMutation, refreshCanvas } from '../../canvas/stage/after-mutation';
import { resetCanvasInputState } from '../../canvas/stage/input/input';
import { canvasNodes } from '../../canvas/stage/node-list';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { takeTextures } from '../../canvas/stage/textures/taking-over';
import { setView, shownView } from '../../canvas/stage/view/view';
import type { CanvasState } from '../../contract/canvas-state';
import { clonePlain, isRecord } from '../../contract/plain';
import { refusalFor } from '../../shell/lasting-work';
import { holdState, serialize } from './canvas-state';
import { buildScene, clearCanvas } from './scene-building';
import { inTurn } from './turns';

/**
 * Replaces everything on the open canvas with the content of a state, and answers what was there; the undo steps stay.
 * Saves wait until it is whole. When that fails, the canvas is as it was before. Null when the canvas has to stay.
 */
export async function restoreState(state: CanvasState): Promise<CanvasState | null> {
  const scope = projectScope();
  if (!scope) return null;
  const { project, showing } = scope;
  return inTurn(project.path, async () => {
    // What is there of the work would go, and the rest comes all the same.
    const refusal = refusalFor(scope, '撤销或重做');
    if (refusal) {
      say(refusal, true);
      return null;
    }
    const earlier = await rebuildCanvas(showing, withAnchor(state));
    if (earlier) afterMutation();
    return earlier;
  });
}

/**
 * Replaces everything on the open canvas, for a task that has the project's turn and ends the change itself. Answers what
 * was there; null when the project has been left.
 */
export async function rebuildCanvas(showing: AbortSignal, state: CanvasState): Promise<CanvasState | null> {
  if (showing.aborted) return null;
  // A node may be in the middle of a drag, which ends as a step of its own: it is part of what gives way.
  resetCanvasInputState();
  const content = clonePlain(serialize());
  const { earlier, putBack, dispose } = setCanvasAside();
  try {
    const isWhole = await buildScene(state, showing);
    if (isWhole) takeTextures(earlier);
    dispose();
    return isWhole ? content : null;
  } catch (failure) {
    if (showing.aborted) dispose();
    else putBack();
    throw failure;
  }
}

/** Where no style anchor is stored, the reference of the current room is the anchor. */
export function withAnchor(state: CanvasState): CanvasState {
  const { anchor, rooms, currentRoom } = state;
  const reference = currentRoom && isRecord(rooms) && Object.hasOwn(rooms, currentRoom) && rooms[currentRoom];
  return !anchor && isRecord(reference) && typeof reference.nodeId === 'string'
    ? { ...state, anchor: reference.nodeId }
    : state;
}

/** Empties the canvas, whose nodes live on until they are put back or disposed of. */
function setCanvasAside() {
  const shown = shownView();
  const bringBackState = holdState();
  const earlier = canvasNodes();
  const presence = presenceOf(new Set(earlier.map(({ vdId }) => vdId)));
  presence.takeOff();
  clearCanvas();
  const putBack = () => {
    clearCanvas();
    setView(shown, 0);
    bringBackState();
    presence.putBack();
    refreshCanvas();
  };
  return { earlier, putBack, dispose: presence.dispose };
}
