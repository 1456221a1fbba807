import { projectScope } from '../../canvas/stage/project-scope';
import { tell } from '../../desktop/seam';
import { announce } from './project-events';

let canvasDirty = false;

/** Whether the open canvas has changes that no finished save has carried. */
export function isCanvasDirty(): boolean {
  return canvasDirty;
}

/** Tells the window and the main process whether the open canvas has unsaved changes; only a change of that is told. */
export function emitCanvasDirtyState(dirty: boolean): void {
  if (dirty === canvasDirty) return;
  canvasDirty = dirty;
  tell('project:unsaved', dirty);
  announce('canvas-dirty-state', { dirty, projectId: projectScope()?.project.id ?? null });
}
