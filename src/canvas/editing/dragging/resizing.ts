import { afterMutation } from '../../stage/after-mutation';
import { claimPress, registerGesture, suppressNextStageClick } from '../../stage/input/input';
import { redrawAround } from '../../stage/scene/redrawing-nodes';
import { selection } from '../../stage/selection';
import { transformer } from '../../stage/stage';
import { rafSync } from '../../stage/view/view';
import { beginGeometryHistory, commitGeometryHistory, revertGeometryHistory } from '../history/geometry';

/** The selection's corner handles scale it; the scene graph does the work. Escape gives it up. */
export function startResizing(): void {
  const handles = transformer();
  claimPress('drag', ({ target }) => target.getParent() === handles);
  handles.on('transformstart', () => {
    suppressNextStageClick();
    beginGeometryHistory();
    addEventListener('keydown', giveUp, { capture: true });
  });
  handles.on('transform', rafSync);
  const scale = handles._handleMouseMove;
  handles._handleMouseMove = (event: MouseEvent | TouchEvent) => {
    // The button was let go where no event of it came from.
    if ('buttons' in event && !(event.buttons & 1)) handles.stopTransform();
    else redrawAround(selection(), () => scale(event));
  };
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
  revertGeometryHistory();
  transformer().stopTransform();
}
