/*
 * Renames a project in both places that hold its name: the account's list and the project file in
 * its folder. The wanted name is checked by itself first, then against the list, and only then is
 * the project file read and both places written, inside the folder's canvas lock. Refusals come
 * back as an outcome with a message for the user.
 */
import type { Outcome } from '../../../contract/outcome';
import type { ProjectRecord } from '../../../contract/projects';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { withCanvasLock } from '../canvas/canvas-lock';
import { projectFilePath, readProjectFile, writeProjectFile } from './project-file';
import { changeProjectRecord, listProjects } from './registry';
import { isStillThere } from './still-there';

const MAX_LENGTH = 80;

/** Gives the project in a folder another name. The folder keeps name and place. */
export async function renameProject(
  accountId: string,
  { id: projectId, path: projectPath }: Pick<ProjectRecord, 'id' | 'path'>,
  wantedName = '',
): Promise<Outcome<{ project: ProjectRecord }>> {
  const name = wantedName.trim();
  if (!name) return { ok: false, msg: '项目名称不能为空' };
  if (name.length > MAX_LENGTH) return { ok: false, msg: '项目名称不能超过 80 个字符' };
  const projects = await listProjects(accountId);
  const project = projects.find(({ id, path }) => id === projectId && path === projectPath);
  if (!project) return { ok: false, msg: '找不到要重命名的项目' };
  for (const other of projects) {
    // The names are compared first because isStillThere may wait up to 4000 ms for a drive. A
    // namesake that is no longer in its folder does not block the name.
    if (other !== project && sameName(other.name, name) && (await isStillThere(other))) {
      return { ok: false, msg: '已有同名项目，请换一个名称' };
    }
  }
  return withCanvasLock(project.path, async () => {
    const file = await readProjectFile(projectFilePath(project.path));
    // Another project may stand in that folder by now.
    if (file?.id !== projectId) return { ok: false, msg: '项目文件不可用，无法重命名' };
    try {
      // The list keeps its order, since changeProjectRecord replaces the entry where it stands.
      await changeProjectRecord(accountId, project, { name });
      await writeProjectFile(project.path, { ...file, name, updatedAt: Date.now() });
    } catch (failure) {
      // It has happened in both places or in none.
      await changeProjectRecord(accountId, project, { name: project.name }).catch(() => {});
      return { ok: false, msg: `保存项目名称失败：${fileFailureText(failure)}` };
    }
    return { ok: true, project: { ...project, name } };
  });
}

/**
 * Only the first name is trimmed here, as the second comes trimmed: ' Villa ' in the list equals
 * 'villa'.
 */
function sameName(one: string, other: string): boolean {
  return one.trim().toLocaleLowerCase() === other.toLocaleLowerCase();
}
