import { emptyHistory } from '../../canvas/stage/history/history';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { cachedProjectState } from './project-cache';

/** The revision of each project's files when it was left with everything saved. */
const leftAt = new WeakMap<ProjectScope, number>();

/** The project leaves the canvas. Its undo steps wait for it; with changes that are given up, they would lead nowhere. */
export function leaveSteps(scope: ProjectScope, isSaved: boolean): void {
  const revision = isSaved ? cachedProjectState(scope.project)?.revision : undefined;
  if (revision !== undefined) {
    leftAt.set(scope, revision);
    return;
  }
  leftAt.delete(scope);
  emptyHistory(scope);
}

/** The project comes back: the steps from before this moment go when its files were changed elsewhere. */
export function resumeSteps(scope: ProjectScope, revision: number | undefined, moment: number): void {
  if (revision === undefined || leftAt.get(scope) !== revision) emptyHistory(scope, moment);
}
