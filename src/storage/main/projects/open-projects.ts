import { basename, dirname } from 'node:path';
import type { Outcome } from '../../../contract/outcome';
import type { ProjectRecord } from '../../../contract/projects';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { rememberFolderFor } from '../last-folders';
import { askForPaths } from '../open-dialog';
import { rememberFolders } from './known-folders';
import { findProjectFile, isBackup, projectName } from './project-file';
import { listProjects, putProjectsFirst } from './registry';
import { isStillThere } from './still-there';

type Opened = Outcome<{ project: ProjectRecord; projects: ProjectRecord[]; skipped: string[] }>;

/** Lets the user choose project files, and enters their projects in the account's list. */
export async function openProjects(accountId: string): Promise<Opened> {
  const files = await askForPaths('projects', {
    title: '打开工程（可多选 project.vd）',
    properties: ['openFile', 'multiSelections'],
    filters: [{ name: '岚筑工程', extensions: ['vd'] }],
  });
  if (!files) return { ok: false, msg: 'cancel' };
  const known = await listProjects(accountId);
  const projects: ProjectRecord[] = [];
  const copies = new Set<ProjectRecord>();
  const gone: ProjectRecord[] = [];
  const skipped: string[] = [];
  let msg = '所选文件都不是有效的岚筑工程';
  for (const file of files) {
    const project = await readProject(file).catch((failure) => {
      msg = `工程暂时无法读取：${fileFailureText(failure)}`;
    });
    if (!project) {
      skipped.push(basename(file));
      continue;
    }
    projects.push(project);
    // Beside its original, a backup goes by its folder's name and is not listed: nobody is to go on in it by mistake.
    const others = known.filter(({ id, path }) => id === project.id && path !== project.path);
    const present: ProjectRecord[] = [];
    for (const other of others) ((await isStillThere(other)) ? present : gone).push(other);
    if (present.length === 0 || !(await isBackup(project.path))) continue;
    project.name = basename(project.path);
    copies.add(project);
  }
  const [project] = projects;
  if (!project) return { ok: false, msg };
  // The next one is looked for beside this one, and not in it.
  await rememberFolderFor('projects', dirname(project.path));
  await rememberFolders(projects.map(({ path }) => path));
  await putProjectsFirst(
    accountId,
    projects.filter((other) => !copies.has(other)),
    gone,
  );
  return { ok: true, project, projects, skipped };
}

/** The project of a project file. Its folder is where the file lies now, whatever the file says. */
async function readProject(file: string): Promise<ProjectRecord | null> {
  const content = await findProjectFile(file);
  if (!content) return null;
  const path = dirname(file);
  const now = Date.now();
  const createdAt = typeof content.createdAt === 'number' ? content.createdAt : now;
  return { id: content.id, name: projectName(content, path), path, createdAt, lastOpened: now };
}
