import { afterMutation } from '../../canvas/stage/after-mutation';
import { pushUndo } from '../../canvas/stage/history/history';
import { projectScope } from '../../canvas/stage/project-scope';
import { scheduleLodRefresh } from '../../canvas/stage/textures/planning';
import type { CanvasState } from '../../contract/canvas-state';
import type { Outcome } from '../../contract/outcome';
import type { ProjectRecord } from '../../contract/projects';
import type { RestoredVersion } from '../../contract/versions';
import { request } from '../../desktop/seam';
import { refusalFor } from '../../shell/lasting-work';
import { doubtProjectState, rememberProjectState } from '../canvas/project-cache';
import { rebuildCanvas, withAnchor } from '../canvas/restoring';
import { scheduleSave, startSavingFrom } from '../canvas/saving';
import { snapshotState } from '../canvas/snapshots';
import { inTurn } from '../canvas/turns';

/** Shows a state that the main process has already put in the place of the open project's canvas. */
export async function restoreFromVersion(state: CanvasState | null | undefined): Promise<boolean> {
  const scope = projectScope();
  if (!state || !scope) return false;
  const { project, showing } = scope;
  return inTurn(project.path, () => takeOver(project, showing, state));
}

/** What speaks against replacing the open canvas now: work that would end on another one than it has begun on. */
export function restoreRefusal(): string | null {
  return refusalFor(projectScope(), '恢复版本');
}

/**
 * Puts a version in the place of a project's saved canvas, and on the screen where the project is open. No save
 * comes in between: it would add what is still on the screen to the version.
 */
export function restoreVersion(project: ProjectRecord, id: string): Promise<Outcome<RestoredVersion>> {
  const { id: projectId, path: projectPath } = project;
  const scope = projectScope();
  const showing = scope?.project.path === projectPath ? scope.showing : null;
  return inTurn(projectPath, async () => {
    const msg = showing && restoreRefusal();
    if (msg) return { ok: false, msg };
    // Should the project be loaded again meanwhile, it is read from the disk.
    doubtProjectState(project);
    try {
      const answer = await request('version:restore', { projectPath, projectId, id });
      if (answer.ok && showing && (await takeOver(project, showing, answer.state))) {
        const { state, revision } = answer;
        rememberProjectState(project, { state, source: 'primary', journalWarning: '', revision });
      }
      return answer;
    } catch (failure) {
      // Nobody knows which canvas is on the disk now, so the next save carries everything.
      if (showing?.aborted === false) startSavingFrom(null);
      throw failure;
    }
  });
}

async function takeOver(project: ProjectRecord, showing: AbortSignal, state: CanvasState): Promise<boolean> {
  doubtProjectState(project);
  if (showing.aborted) return false;
  // The canvas stays as it is when it cannot take the state; the next save writes all of it over the version then.
  startSavingFrom(null);
  try {
    const earlier = await rebuildCanvas(showing, withAnchor(state));
    if (!earlier) return false;
    pushUndo(earlier);
  } catch (failure) {
    scheduleSave();
    throw failure;
  }
  afterMutation('已恢复历史版本');
  startSavingFrom(snapshotState(state));
  scheduleLodRefresh(80);
  return true;
}
