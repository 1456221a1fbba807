import type { ProjectScope } from '../../canvas/stage/project-scope';
import type { NewRecords } from '../../contract/canvas-state';
import { answered } from '../../contract/outcome';
import { request } from '../../desktop/seam';
import { doubtProjectState } from './project-cache';
import { inTurn } from './turns';

/**
 * Writes new nodes and edges into the files of a project that is not on the canvas. False when it has come back there
 * meanwhile; fails with the reason when they could not be written.
 */
export async function addToFiles(scope: ProjectScope, records: () => NewRecords): Promise<boolean> {
  const { id: projectId, path: projectPath } = scope.project;
  return inTurn(projectPath, async () => {
    if (scope.isOpen()) return false;
    answered(await request('canvas:add', { projectPath, projectId, ...records() }));
    doubtProjectState(scope.project);
    return true;
  });
}
