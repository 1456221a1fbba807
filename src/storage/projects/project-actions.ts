import { request } from '../../desktop/seam';
import { guarded } from '../../shell/guarded';
import { account } from '../../shell/session';
import { toast } from '../../shell/toast';
import { openProject } from './opening';

/*
 * Both end with the user's choice: what is opened may lie on a drive that does not answer, and must not keep anybody from
 * another project.
 */

/** Makes a project in a folder that the user chooses, and opens it. Answers whether there is a new one. */
export async function createProject(name: string): Promise<boolean> {
  const answer = await request('project:create', { accountId: account()?.id ?? '', name });
  if (answer.ok) void guarded(() => openProject(answer.project));
  else if (answer.msg === 'cancel') toast('已取消');
  else toast(answer.msg, true);
  return answer.ok;
}

/** Opens the projects of the project files that the user chooses, and shows the last one. */
export async function openProjectFiles(): Promise<void> {
  const answer = await request('project:open', account()?.id ?? '');
  if (!answer.ok) {
    if (answer.msg !== 'cancel') toast(answer.msg, true);
    return;
  }
  const { project, projects, skipped } = answer;
  if (skipped.length > 0) toast(`已跳过 ${skipped.length} 个无效工程文件`, true);
  const last = projects.at(-1) ?? project;
  void guarded(async () => {
    for (const other of projects) if (other !== last) await openProject(other, { activate: false });
    await openProject(last);
  });
}
