import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import type { ProjectRecord } from '../../../contract/projects';
import { errorCode } from '../../../desktop/main/disk-troubles';
import { exists, moveFolder, writeFlushed } from '../../../desktop/main/durable-files';
import { readCanvas } from '../canvas/read-canvas';
import {
  BACKUP_INFO,
  findProjectFile,
  type ProjectFile,
  projectFilePath,
  projectFileText,
  projectName,
} from '../projects/project-file';
import { areNested, assertDiskSpace, realFolder, safeName, timestamp } from './backup-places';
import { copyProjectTree, surveyProject } from './copy-project';
import { makeWhole } from './unfinished-copies';

interface BackupOptions {
  projectPath: string;
  destinationRoot: string;
  appVersion?: string;
  now?: number;
}

interface RestoreOptions {
  backupPath: string;
  destinationRoot: string;
  now?: number;
}

/** Copies a whole project, which may be worked on meanwhile, into a new folder. Fails with words for the user. */
export async function createProjectBackup({
  projectPath,
  destinationRoot,
  appVersion = '',
  now = Date.now(),
}: BackupOptions): Promise<{ ok: true; path: string; bytes: number }> {
  const { folder, file, name } = await readProject(projectPath);
  const place = await realFolder(destinationRoot, '备份保存位置不可用');
  const folderName = `${safeName(name)}-备份-${timestamp(now)}`;
  if (await areNested(folder, join(place, folderName))) throw new Error('备份位置不能放在项目文件夹内部');
  const path = join(resolve(destinationRoot), folderName);
  const survey = await surveyProject(folder);
  await assertDiskSpace(place, survey.bytes);
  try {
    await mkdir(path);
  } catch (failure) {
    throw errorCode(failure) === 'EEXIST' ? new Error('备份文件夹已存在，请稍后重试') : failure;
  }
  await makeWhole([path], async () => {
    await copyProjectTree(survey, path, (copied) => copied !== BACKUP_INFO);
    const about = { format: 'virda-project-backup', version: 1, projectId: file.id, projectName: name };
    await writeFlushed(join(path, BACKUP_INFO), JSON.stringify({ ...about, createdAt: now, appVersion }, null, 2));
    // The last file, because it makes the folder a project: half a copy never passes for a whole one.
    await writeFlushed(projectFilePath(path), projectFileText(file));
  });
  return { ok: true, path, bytes: survey.bytes };
}

/** Makes a new project of a backup, or of any other project folder. Fails with words for the user. */
export async function restoreProjectBackup({
  backupPath,
  destinationRoot,
  now = Date.now(),
}: RestoreOptions): Promise<{ ok: true; project: ProjectRecord; bytes: number }> {
  const { folder, file, name: oldName } = await readProject(backupPath);
  const place = await realFolder(destinationRoot, '恢复目标位置不可用');
  const name = `${safeName(oldName)}（恢复）`;
  const isTaken = await exists(join(place, name));
  const folderName = isTaken ? `${name}-${timestamp(now)}` : name;
  if (await areNested(folder, join(place, folderName))) throw new Error('恢复位置不能放在备份文件夹内部');
  if ((await readCanvas(folder)) === 'broken') throw new Error('备份中的画布存档已损坏，无法恢复');
  const survey = await surveyProject(folder);
  await assertDiskSpace(place, survey.bytes);

  const path = join(resolve(destinationRoot), folderName);
  const project = { id: randomUUID(), name, path, createdAt: now, lastOpened: now };
  const staging = join(dirname(path), `.vd-restore-${randomUUID()}`);
  await mkdir(staging);
  await makeWhole([staging], async () => {
    await copyProjectTree(survey, staging, (copied) => basename(copied).toLowerCase() !== BACKUP_INFO);
    const content = { ...file, version: 1, ...project, restoredFrom: file.id, restoredAt: now };
    await writeFlushed(projectFilePath(staging), projectFileText(content));
    await moveFolder(staging, path);
  });
  return { ok: true, project, bytes: survey.bytes };
}

async function readProject(path: string): Promise<{ folder: string; file: ProjectFile; name: string }> {
  const folder = resolve(path);
  const file = await findProjectFile(projectFilePath(folder));
  if (file) return { folder, file, name: projectName(file, folder) };
  const isInvalid = await exists(projectFilePath(folder));
  throw new Error(isInvalid ? '项目文件无效' : `文件夹不存在，或不是有效的岚筑工程：${folder}`);
}
