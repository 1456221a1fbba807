import { z } from 'zod';
import type { Outcome } from '../../../contract/outcome';
import type { CreatedVersion } from '../../../contract/versions';
import { handle } from '../../../desktop/main/seam';
import { withCanvasLock } from '../canvas/canvas-lock';
import { entryToSave } from '../canvas/entry-to-save';
import { plainState } from '../canvas/live-state';
import { projectFolder } from '../projects/project-file';
import { createCanvasVersion } from './create-version';
import { restoreVersion } from './restore-version';
import { listCanvasVersions } from './version-files';

export function registerVersionRequests(): void {
  handle('version:create', z.object({ projectPath: projectFolder, label: z.string() }), ({ projectPath, label }) =>
    saveVersion(projectPath, label),
  );
  handle('version:list', projectFolder, listCanvasVersions);
  handle('version:restore', z.object({ projectPath: projectFolder, id: z.string() }), ({ projectPath, id }) =>
    restoreVersion(projectPath, id),
  );
}

/** Keeps the canvas as it was saved last, under a name that the user has given. */
export function saveVersion(projectPath: string, label: string): Promise<Outcome<{ meta: CreatedVersion }>> {
  return withCanvasLock(projectPath, async () => {
    const entry = await entryToSave(projectPath, 'change');
    if (!entry) return { ok: false, msg: '当前项目还没有可保存的画布' };
    return { ok: true, meta: await createCanvasVersion(projectPath, plainState(entry.state), label, 'manual') };
  });
}
