import type { CanvasState } from '../../../contract/canvas-state';
import type { Outcome } from '../../../contract/outcome';
import type { RestoredVersion } from '../../../contract/versions';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { withCanvasLock } from '../canvas/canvas-lock';
import { entryToSave } from '../canvas/entry-to-save';
import { liveState, plainState } from '../canvas/live-state';
import { isOfLaterVersion, LATER_VERSION } from '../canvas/read-canvas';
import { replaceCanvas } from '../canvas/save-canvas';
import { createCanvasVersion } from './create-version';
import { readWholeVersion, versionPath } from './version-files';

/**
 * Puts a version in the place of the project's canvas, which becomes a version itself first. With its id, the project is not
 * taken for another in its folder.
 */
export async function restoreVersion(
  projectPath: string,
  id: string,
  projectId?: string,
): Promise<Outcome<RestoredVersion>> {
  // It names a file, so it must not lead out of the folder.
  if (!/^\d+-[a-z0-9]+$/i.test(id)) return { ok: false, msg: '版本编号无效' };
  return withCanvasLock(projectPath, async () => {
    // Fails when the project has gone, which says more than a missing version.
    const present = await entryToSave(projectPath, 'change', projectId);
    const version = await readWholeVersion(await versionPath(projectPath, id));
    if (!version) return { ok: false, msg: '版本文件无效或已损坏' };
    if (isOfLaterVersion(version.state)) return { ok: false, msg: `此版本${LATER_VERSION}` };
    try {
      if (present) await createCanvasVersion(projectPath, plainState(present.state), '恢复前自动备份', 'restore');
    } catch (failure) {
      return { ok: false, msg: `当前画布无法备份，没有恢复：${fileFailureText(failure)}` };
    }
    const state = wholeState(version.state);
    const { bytes, revision, replaced } = await replaceCanvas(projectPath, state);
    // What another program had written gave way: the window is told with the next save.
    if (present && replaced) present.replaced = replaced;
    const { label, createdAt, stats } = version;
    return { ok: true, state, revision, bytes, meta: { id, label, createdAt, stats } };
  });
}

/** As it is read back later. Of what an old version does not have, nothing of the present canvas may remain. */
function wholeState(stored: CanvasState): CanvasState {
  return plainState(liveState({ ...stored, rooms: stored.rooms ?? {}, materials: stored.materials ?? {} }));
}
