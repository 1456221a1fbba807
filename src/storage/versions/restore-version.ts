import { type ProjectScope, projectScope } from '../../canvas/engine/project-scope';
import { scheduleLodRefresh } from '../../canvas/engine/textures/planning';
import { isArriving } from '../../canvas/nodes/import/arrivals';
import type { CanvasState } from '../../contract/canvas-state';
import type { Outcome } from '../../contract/outcome';
import type { ProjectRecord } from '../../contract/projects';
import type { RestoredVersion } from '../../contract/versions';
import { request } from '../../desktop/seam';
import { busyJobs } from '../../shell/leaving';
import { doubtProjectState } from '../canvas/project-cache';
import { rebuildCanvas } from '../canvas/restoring';
import { scheduleSave, startSavingFrom } from '../canvas/saving';
import { snapshotState } from '../canvas/snapshots';
import { inTurn } from '../canvas/turns';

/** Shows a state that the main process has already put in the place of the open project's canvas. */
export async function restoreFromVersion(state: CanvasState | null | undefined): Promise<boolean> {
  const scope = projectScope();
  if (!state || !scope) return false;
  return inTurn(scope.project.path, () => takeOver(scope, state));
}

/** What speaks against replacing the open canvas now: work that would end on another one than it has begun on. */
export function restoreRefusal(): string | null {
  if (busyJobs() > 0) return '当前项目还有生成任务运行中，完成后再恢复版本';
  if (isArriving()) return '还有图片正在导入，完成后再恢复版本';
  return null;
}

/**
 * Puts a version in the place of a project's saved canvas, and on the screen where the project is open. No save
 * comes in between: it would add what is still on the screen to the version.
 */
export function restoreVersion({ path: projectPath }: ProjectRecord, id: string): Promise<Outcome<RestoredVersion>> {
  const open = projectScope();
  const scope = open?.project.path === projectPath ? open : null;
  return inTurn(projectPath, async () => {
    const msg = scope && restoreRefusal();
    if (msg) return { ok: false, msg };
    // Should the project be loaded again meanwhile, it is read from the disk.
    doubtProjectState({ path: projectPath });
    try {
      const answer = await request('version:restore', { projectPath, id });
      if (answer.ok && scope) await takeOver(scope, answer.state);
      return answer;
    } catch (failure) {
      // Nobody knows which canvas is on the disk now, so the next save carries everything.
      if (scope?.isOpen()) startSavingFrom(null);
      throw failure;
    }
  });
}

async function takeOver(scope: ProjectScope, state: CanvasState): Promise<boolean> {
  doubtProjectState(scope.project);
  // The canvas stays as it is when it cannot take the state; the next save writes all of it over the version then.
  if (scope.isOpen()) startSavingFrom(null);
  try {
    if (!(await rebuildCanvas(scope, state, '已恢复历史版本'))) return false;
  } catch (failure) {
    scheduleSave();
    throw failure;
  }
  startSavingFrom(snapshotState(state));
  scheduleLodRefresh(80);
  return true;
}
