/*
 * Opens the guide from one fixed folder and rebuilds it when its project file is unusable or
 * carries another version than the application ships. A rebuild runs under the canvas lock: the
 * old folder is first moved aside and listed as an ordinary project, then a fresh one is made in
 * its place. The caller learns whether the guide has a canvas yet and, after a move, by what name
 * the old one goes on.
 */
import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Outcome } from '../../../contract/outcome';
import { isRecord } from '../../../contract/plain';
import { GUIDE_PROJECT, type ProjectRecord } from '../../../contract/projects';
import { fileFailureText, isMissing } from '../../../desktop/main/disk-troubles';
import { exists, moveFolder, removeFolder } from '../../../desktop/main/durable-files';
import { applicationPath, readJSON } from '../../../desktop/main/files';
import { canvasCache } from '../canvas/canvas-cache';
import { withCanvasLock } from '../canvas/canvas-lock';
import { canvasFilePaths, canvasKey } from '../canvas/canvas-paths';
import { guideFolder, rememberFolders } from './known-folders';
import { projectFilePath, readProjectFile, writeProjectFile } from './project-file';
import { putProjectsFirst } from './registry';

const GUIDE = { id: GUIDE_PROJECT, name: '新手使用说明书' };

/**
 * The built-in guide, made anew whenever the application brings another version of it. The earlier one becomes a project of
 * the account then, with all that the user has made there, by the name `earlier`. While it is open on the canvas, it stays.
 */
export async function openGuideProject(
  accountId: string,
  isOpen = false,
): Promise<Outcome<{ project: ProjectRecord; exists: boolean; earlier?: string }>> {
  const path = guideFolder();
  try {
    const guideVersion = await shippedVersion();
    let file = await readProjectFile(projectFilePath(path));
    let earlier: string | undefined;
    // A file without a version gives NaN, which differs from any number, so it is rebuilt too.
    // Being open on the canvas protects only a guide whose project file can be read.
    if (!file || (!isOpen && Number(file.guideVersion) !== guideVersion)) {
      file = await withCanvasLock(path, async () => {
        // Must come before the new guide is made, which removes whatever still lies at this path.
        earlier = await keepAsProject(path, accountId);
        return makeGuideProject(path, guideVersion);
      });
    }
    const now = Date.now();
    const createdAt = typeof file.createdAt === 'number' ? file.createdAt : now;
    return {
      ok: true,
      project: { ...GUIDE, path, createdAt, lastOpened: now },
      exists: await exists(canvasFilePaths(path).base),
      earlier,
    };
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
}

/** Gives the folder another name, under which it is a project like any other. A guide that was never built is not kept. */
async function keepAsProject(path: string, accountId: string): Promise<string | undefined> {
  if (!(await exists(canvasFilePaths(path).base))) return undefined;
  const now = new Date();
  // Months count from 0, hence the + 1. 5 March 2024 becomes 20240305.
  const day = [now.getFullYear(), now.getMonth() + 1, now.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('');
  let earlier = `${path}-${day}`;
  // A second guide kept on the same day ends in -20240305-2, the next one in -20240305-3.
  for (let count = 2; await exists(earlier); count += 1) earlier = `${path}-${day}-${count}`;
  await moveFolder(path, earlier);
  const [createdAt, name] = [now.getTime(), `${GUIDE.name}（旧版）`];
  // A fresh id, because the next guide takes the fixed one again and the two must stay distinct.
  const project: ProjectRecord = { id: randomUUID(), name, path: earlier, createdAt, lastOpened: createdAt };
  await writeProjectFile(earlier, { version: 1, ...project });
  await rememberFolders([earlier]);
  await putProjectsFirst(accountId, [project]);
  return name;
}

async function makeGuideProject(path: string, guideVersion: number) {
  // After a move there is nothing left to remove, so a missing folder is fine. Any other failure
  // stops the rebuild before new files mix with old ones.
  await removeFolder(path).catch((failure) => {
    if (!isMissing(failure)) throw failure;
  });
  // The cache goes by the path, which stays the same, so the old canvas would otherwise be taken
  // for that of the new guide.
  canvasCache.delete(canvasKey(path));
  for (const folder of ['Content', 'Config']) await mkdir(join(path, folder), { recursive: true });
  const now = Date.now();
  const file = { version: 1, ...GUIDE, path, createdAt: now, lastOpened: now, guideVersion };
  await writeProjectFile(path, file);
  return file;
}

async function shippedVersion(): Promise<number> {
  const shipped = await readJSON(applicationPath('assets', 'guide-project', 'guide-version.json'));
  // A version that is missing, 0 or not a number counts as 1.
  return (isRecord(shipped) && Number(shipped.version)) || 1;
}
