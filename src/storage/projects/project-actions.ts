import type { ProjectRecord } from '../../contract/projects';
import { request } from '../../desktop/seam';
import { guarded } from '../../shell/guarded';
import { account } from '../../shell/session';
import { toast } from '../../shell/toast';
import { openProject } from './open-project';

/*
 * Both end with the user's choice: what is opened may lie on a drive that does not answer, and must not keep anybody from
 * another project.
 */

/** Makes a project in a folder that the user chooses, and opens it. Answers whether there is a new one. */
export async function createProject(name: string): Promise<boolean> {
  const accountId = account()?.id ?? '';
  const answer = await request('project:create', { accountId, name });
  if (answer.ok) openFor(accountId, [answer.project]);
  else if (answer.msg === 'cancel') toast('已取消');
  else toast(answer.msg, true);
  return answer.ok;
}

/** Opens the projects of the project files that the user chooses, and shows the last one. */
export async function openProjectFiles(): Promise<void> {
  const accountId = account()?.id ?? '';
  const answer = await request('project:open', accountId);
  if (!answer.ok) {
    if (answer.msg !== 'cancel') toast(answer.msg, true);
    return;
  }
  const { projects, skipped } = answer;
  if (skipped.length > 0) toast(`已跳过 ${skipped.length} 个无效工程文件`, true);
  openFor(accountId, projects);
}

/** The projects belong to the account that has asked for them; from a slow disk, they may come when another one is there. */
function openFor(accountId: string, projects: readonly ProjectRecord[]): void {
  const last = projects.at(-1);
  void guarded(async () => {
    for (const project of projects) {
      if ((account()?.id ?? '') === accountId) await openProject(project, { activate: project === last });
    }
  });
}
