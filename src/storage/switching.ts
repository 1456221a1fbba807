import { projectScope } from '../canvas/engine/project-scope';
import type { ProjectRecord } from '../contract/projects';
import { canvasPhase } from './canvas-phase';
import { readProject } from './loading';
import { cachedProjectState } from './project-cache';
import { isCanvasDirty } from './save-status';
import { saveEverything } from './saving';
import { inTurn } from './turns';

/** Saves the open project until nothing is unsaved; false when that fails and the project must stay. */
export async function flushProjectStateForSwitch(): Promise<boolean> {
  const { is } = canvasPhase();
  // A project that did not load has nothing to lose, and one that loads for ever must let the user go.
  if (is === 'failed') return true;
  if (is === 'loading') return !isCanvasDirty();
  return saveEverything();
}

/** Reads a project into memory before it is opened; true when nothing more is to be read. */
export async function prefetchProjectState(project: ProjectRecord): Promise<boolean> {
  const isKnown = () =>
    !project.path || projectScope()?.project.path === project.path || cachedProjectState(project) !== undefined;
  return isKnown() || inTurn(project.path, async () => isKnown() || (await readProject(project)) !== null);
}
