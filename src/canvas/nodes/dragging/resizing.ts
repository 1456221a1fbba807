/*
 * Turns a drag of a corner handle into one step of the geometry history. The start notes the
 * geometry under the name of the first selected node and listens for Escape; the end drops that
 * listener and commits. Escape ends the gesture by the same way.
 */
import { afterMutation } from '../../engine/after-mutation';
import { claimPress, registerGesture, suppressNextStageClick } from '../../engine/input/input';
import { selection } from '../../engine/selection';
import { transformer } from '../../engine/stage';
import { rafSync } from '../../engine/view/view';
import { beginGeometryHistory, commitGeometryHistory, revertGeometryHistory } from '../history/geometry';

/** The selection's corner handles scale it; the scene graph does the work. Escape gives it up. */
export function startResizing(): void {
  const handles = transformer();
  claimPress('drag', ({ target }) => target.getParent() === handles);
  handles.on('transformstart', () => {
    suppressNextStageClick();
    const [first] = selection();
    if (first) beginGeometryHistory('transform', first);
    addEventListener('keydown', giveUp, { capture: true });
  });
  handles.on('transform', rafSync);
  handles.on('transformend', () => {
    removeEventListener('keydown', giveUp, { capture: true });
    if (commitGeometryHistory()) afterMutation();
  });
  registerGesture({ cancel: () => handles.stopTransform() });
}

function giveUp(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  // It means this gesture, and not the selection.
  event.preventDefault();
  // Before the stop, because stopping fires transformend, whose handler commits: by then the nodes
  // must be back where they began.
  revertGeometryHistory();
  transformer().stopTransform();
}
