import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Outcome } from '../../../contract/outcome';
import { isRecord } from '../../../contract/plain';
import type { ProjectRecord } from '../../../contract/projects';
import { fileFailureText, isMissing } from '../../../desktop/main/disk-troubles';
import { applicationPath, readJSON } from '../../../desktop/main/files';
import { canvasCache } from '../canvas/canvas-cache';
import { withCanvasLock } from '../canvas/canvas-lock';
import { canvasFilePaths, canvasKey } from '../canvas/canvas-paths';
import { exists, removeFolder } from '../durable-files';
import { guideFolder } from './known-folders';
import { projectFilePath, readProjectFile, writeProjectFile } from './project-file';

const GUIDE = { id: 'guide-project-0000-0000', name: '新手使用说明书' };

/** The built-in guide, made anew whenever the application brings another version of it. */
export async function openGuideProject(): Promise<Outcome<{ project: ProjectRecord; exists: boolean }>> {
  const path = guideFolder();
  try {
    const guideVersion = await shippedVersion();
    let file = await readProjectFile(projectFilePath(path));
    if (!file || Number(file.guideVersion) !== guideVersion) {
      file = await withCanvasLock(path, () => makeGuideProject(path, guideVersion));
    }
    const now = Date.now();
    const createdAt = typeof file.createdAt === 'number' ? file.createdAt : now;
    return {
      ok: true,
      project: { ...GUIDE, path, createdAt, lastOpened: now },
      exists: await exists(canvasFilePaths(path).base),
    };
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
}

async function makeGuideProject(path: string, guideVersion: number) {
  await removeFolder(path).catch((failure) => {
    if (!isMissing(failure)) throw failure;
  });
  canvasCache.delete(canvasKey(path));
  for (const folder of ['Content', 'Config']) await mkdir(join(path, folder), { recursive: true });
  const now = Date.now();
  const file = { version: 1, ...GUIDE, path, createdAt: now, lastOpened: now, guideVersion };
  await writeProjectFile(path, file);
  return file;
}

async function shippedVersion(): Promise<number> {
  const shipped = await readJSON(applicationPath('assets', 'guide-project', 'guide-version.json'));
  return (isRecord(shipped) && Number(shipped.version)) || 1;
}
