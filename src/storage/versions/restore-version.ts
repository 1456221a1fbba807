import { type ProjectScope, projectScope } from '../../canvas/engine/project-scope';
import { refreshTextures } from '../../canvas/engine/textures/textures';
import type { CanvasState } from '../../contract/canvas-state';
import type { Outcome } from '../../contract/outcome';
import type { ProjectRecord } from '../../contract/projects';
import type { RestoredVersion } from '../../contract/versions';
import { request } from '../../desktop/seam';
import { forgetProjectState } from '../canvas/project-cache';
import { rebuildCanvas } from '../canvas/restoring';
import { startSavingFrom } from '../canvas/saving';
import { snapshotState } from '../canvas/snapshots';
import { inTurn } from '../canvas/turns';

/** Shows a state that the main process has already put in the place of the open project's canvas. */
export async function restoreFromVersion(state: CanvasState | null | undefined): Promise<boolean> {
  const scope = projectScope();
  if (!state || !scope) return false;
  return inTurn(scope.project.path, () => takeOver(scope, state));
}

/**
 * Puts a version in the place of a project's saved canvas, and on the screen where the project is open. No save
 * comes in between: it would add what is still on the screen to the version.
 */
export function restoreVersion({ path: projectPath }: ProjectRecord, id: string): Promise<Outcome<RestoredVersion>> {
  const open = projectScope();
  const scope = open?.project.path === projectPath ? open : null;
  return inTurn(projectPath, async () => {
    // Should the project be loaded again meanwhile, it is read from the disk.
    forgetProjectState(projectPath);
    try {
      const answer = await request('version:restore', { projectPath, id });
      if (answer.ok && scope) await takeOver(scope, answer.state);
      return answer;
    } catch (failure) {
      // Nobody knows which canvas is on the disk now, so the next save carries everything.
      if (scope?.isOpen()) startSavingFrom({ snapshot: null });
      throw failure;
    }
  });
}

async function takeOver(scope: ProjectScope, state: CanvasState): Promise<boolean> {
  forgetProjectState(scope.project);
  if (!(await rebuildCanvas(scope, state, '已恢复历史版本'))) return false;
  startSavingFrom({ snapshot: snapshotState(state) });
  refreshTextures(80);
  return true;
}
