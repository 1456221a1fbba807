/*
 * Makes a project on disk from a typed name and a place picked in the dialog. The project's folder
 * is made first, then its subfolders and project file, and the account's list gets its entry last,
 * so a failure on the way leaves no entry for a folder that is gone again. A folder that an
 * interrupted creation left behind is taken over instead of refused.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { asFolderName } from '../../../contract/file-names';
import type { Outcome } from '../../../contract/outcome';
import type { ProjectRecord } from '../../../contract/projects';
import { errorCode, fileFailureText } from '../../../desktop/main/disk-troubles';
import { flushFolder, removeFolder, whyNotMadeIn } from '../../../desktop/main/durable-files';
import { lookAt } from '../../../desktop/main/links';
import { askForPaths } from '../open-dialog';
import { rememberFolders } from './known-folders';
import { writeProjectFile } from './project-file';
import { putProjectsFirst } from './registry';

const FOLDERS = ['Content', 'Config', 'cache'];

/** Creates a project in a folder of its own, in a place that the user chooses. */
export async function createProject(
  accountId: string,
  wantedName: string,
): Promise<Outcome<{ project: ProjectRecord }>> {
  const name = wantedName.trim();
  if (!name) return { ok: false, msg: '请输入项目名称，如：样板间-三居室140㎡' };
  const [place] =
    (await askForPaths('new projects', {
      title: `选择「${name}」的存放位置`,
      properties: ['openDirectory', 'createDirectory'],
    })) ?? [];
  if (!place) return { ok: false, msg: 'cancel' };

  const path = join(place, asFolderName(name));
  try {
    // Not recursive on purpose: a taken name then fails with EEXIST, where a recursive call would
    // succeed silently and mix the project into a stranger's folder.
    await mkdir(path);
  } catch (failure) {
    if (errorCode(failure) !== 'EEXIST') {
      return { ok: false, msg: `无法创建项目文件夹：${fileFailureText(await whyNotMadeIn(place, failure))}` };
    }
    if (!(await isUnfinished(path))) return { ok: false, msg: '该位置已存在同名文件夹' };
  }
  try {
    // Recursive, because a folder that was taken over may have some of these already.
    for (const folder of FOLDERS) await mkdir(join(path, folder), { recursive: true });
    await flushFolder(place);
    const now = Date.now();
    const project: ProjectRecord = { id: randomUUID(), name, path, createdAt: now, lastOpened: now };
    await writeProjectFile(path, { version: 1, ...project });
    await rememberFolders([path]);
    await putProjectsFirst(accountId, [project]);
    return { ok: true, project };
  } catch (failure) {
    // Half a project would stand in the way of the next try.
    await removeFolder(path).catch(() => {});
    return { ok: false, msg: `无法创建项目：${fileFailureText(failure)}` };
  }
}

/** Whether a folder holds only what is left of a creation that a crash has cut off. */
async function isUnfinished(path: string): Promise<boolean> {
  const names = await lookAt(path)
    .then(() => readdir(path, { recursive: true }))
    .catch(() => []);
  // `every` holds for an empty list, so the length keeps an empty or unreadable folder from
  // passing as a leftover. The listing goes into subfolders: a single `Content/a.png` is enough to
  // refuse.
  return names.length > 0 && names.every((name) => FOLDERS.includes(name) || name === 'project.vd.tmp');
}
