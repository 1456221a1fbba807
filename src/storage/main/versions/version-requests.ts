/*
 * Registers the requests that keep, list and restore versions of a canvas, each with the schema of
 * its payload. Listing and restoring go straight to their own modules. Keeping a version goes
 * through saveVersion, which takes the canvas lock, asks for the entry to save and writes its
 * plain state as a new version.
 */
import { z } from 'zod';
import type { Outcome } from '../../../contract/outcome';
import type { CreatedVersion } from '../../../contract/versions';
import { handle } from '../../../desktop/main/seam';
import { withCanvasLock } from '../canvas/canvas-lock';
import { entryToSave } from '../canvas/entry-to-save';
import { plainState } from '../canvas/live-state';
import { projectFolder } from '../projects/known-folders';
import { createCanvasVersion } from './create-version';
import { restoreVersion } from './restore-version';
import { listCanvasVersions } from './version-files';

const target = { projectPath: projectFolder, projectId: z.string().optional() };

export function registerVersionRequests(): void {
  handle('version:create', z.object({ ...target, label: z.string() }), ({ projectPath, projectId, label }) =>
    saveVersion(projectPath, label, projectId),
  );
  handle('version:list', projectFolder, listCanvasVersions);
  handle('version:restore', z.object({ ...target, id: z.string() }), ({ projectPath, projectId, id }) =>
    restoreVersion(projectPath, id, projectId),
  );
}

/**
 * Keeps the canvas as it was saved last, under a name that the user has given. With its id, the project is not taken for
 * another in its folder.
 */
export function saveVersion(
  projectPath: string,
  label: string,
  projectId?: string,
): Promise<Outcome<{ meta: CreatedVersion }>> {
  // The lock spans both steps, so no other holder of it can change the canvas between reading and
  // writing.
  return withCanvasLock(projectPath, async () => {
    const entry = await entryToSave(projectPath, 'change', projectId);
    // Having no canvas is an ordinary answer, whereas a failed write, as on a full disk, rejects.
    if (!entry) return { ok: false, msg: '当前项目还没有可保存的画布' };
    return { ok: true, meta: await createCanvasVersion(projectPath, plainState(entry.state), label, 'manual') };
  });
}
