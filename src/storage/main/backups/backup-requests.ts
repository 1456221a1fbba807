import { app } from 'electron';
import { z } from 'zod';
import type { Outcome } from '../../../contract/outcome';
import type { ProjectRecord } from '../../../contract/projects';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { handle } from '../../../desktop/main/seam';
import type { Purpose } from '../last-folders';
import { askForPaths } from '../open-dialog';
import { projectFolder, rememberFolders } from '../projects/known-folders';
import { isBackup } from '../projects/project-file';
import { accountId } from '../projects/project-requests';
import { putProjectsFirst } from '../projects/registry';
import { createProjectBackup, restoreProjectBackup } from './project-backup';

/** Without a project or an account the user is told so. */
const none = z.literal('');

const CANCELLED = { ok: false, msg: 'cancel' } as const;

export function registerBackupRequests(): void {
  handle('project:isBackup', projectFolder, isBackup);
  handle('project:backup', z.object({ projectPath: projectFolder.or(none) }), ({ projectPath }) => backUp(projectPath));
  handle('project:restoreBackup', z.object({ accountId: accountId.or(none) }), (wanted) => restore(wanted.accountId));
}

async function backUp(projectPath: string): Promise<Outcome<{ path: string; bytes: number }>> {
  if (!projectPath) return { ok: false, msg: '请先打开需要备份的项目' };
  const destinationRoot = await askForFolder('backups', '选择项目备份的保存位置', 'createDirectory');
  if (!destinationRoot) return CANCELLED;
  try {
    return await createProjectBackup({ projectPath, destinationRoot, appVersion: app.getVersion() });
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
}

async function restore(account: string): Promise<Outcome<{ project: ProjectRecord; bytes: number }>> {
  if (!account) return { ok: false, msg: '账号状态不可用，无法恢复项目' };
  const backupPath = await askForFolder('backups', '选择岚筑项目备份文件夹');
  if (!backupPath) return CANCELLED;
  const destinationRoot = await askForFolder('new projects', '选择恢复后的项目存放位置', 'createDirectory');
  if (!destinationRoot) return CANCELLED;
  try {
    const restored = await restoreProjectBackup({ backupPath, destinationRoot });
    await rememberFolders([restored.project.path]);
    await putProjectsFirst(account, [restored.project]);
    return restored;
  } catch (failure) {
    return { ok: false, msg: fileFailureText(failure) };
  }
}

async function askForFolder(
  purpose: Purpose,
  title: string,
  ...more: 'createDirectory'[]
): Promise<string | undefined> {
  const [folder] = (await askForPaths(purpose, { title, properties: ['openDirectory', ...more] })) ?? [];
  return folder;
}
