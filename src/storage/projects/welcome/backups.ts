import { html, type TemplateResult } from 'lit-html';
import { failureText } from '../../../contract/plain';
import type { ProjectRecord } from '../../../contract/projects';
import { request } from '../../../desktop/seam';
import { openLayers } from '../../../shell/keys/layers';
import { DISK_PATIENCE, lasting } from '../../../shell/lasting-work';
import { account } from '../../../shell/session';
import { toast } from '../../../shell/toast';
import { userAction } from '../../../shell/user-action';
import { saveOpenProject } from '../../canvas/saving';
import { formatVersionBytes } from '../../versions/format';
import { openProject } from '../open-project';
import { tabList } from '../tab-list';
import { updateWelcome } from './welcome-dialog';

const RESTORE = 'restore';

/**
 * What is being done, also while the dialog is closed: the folders of the projects that are backed up, and a restore. A
 * backup from a drive that does not answer keeps no other project from its own.
 */
const running = new Set<string>();

export function backupButtons(): TemplateResult {
  const projectPath = tabList().currentProject?.path;
  const isOpen = projectPath !== undefined;
  const isBackingUp = isOpen && running.has(projectPath);
  const isRestoring = running.has(RESTORE);
  return html`
    <button
      id="btn-backup-project"
      class="button quiet"
      type="button"
      title=${isOpen ? '备份当前项目的画布、版本和原图' : '打开项目后可创建完整备份'}
      ?disabled=${!isOpen || isBackingUp}
      @click=${backupCurrentProject}
    >
      ${isBackingUp ? '备份中…' : '备份当前项目'}
    </button>
    <button
      id="btn-restore-backup"
      class="button quiet"
      type="button"
      title="从完整项目备份恢复为新项目"
      ?disabled=${isRestoring}
      @click=${restoreProjectFromBackup}
    >
      ${isRestoring ? '恢复中…' : '从备份恢复'}
    </button>
  `;
}

async function backupCurrentProject(): Promise<void> {
  const projectPath = tabList().currentProject?.path;
  if (!projectPath) {
    toast('请先打开需要备份的项目', true);
    return;
  }
  await run(projectPath, '备份', '项目备份失败', async () => {
    if (!(await saveOpenProject())) {
      toast('项目保存失败，已取消备份', true);
      return;
    }
    toast('正在创建完整项目备份…');
    const answer = await request('project:backup', { projectPath });
    if (answer.ok) toast(`项目备份完成 · ${formatVersionBytes(answer.bytes)}`);
    else if (answer.msg !== 'cancel') toast(answer.msg || '项目备份失败', true);
  });
}

const restoreProjectFromBackup = userAction(async () => {
  // The drive of the open project may be the very reason for the restore: when it does not answer, nobody waits for it.
  const late = new Promise<true>((answer) => setTimeout(answer, DISK_PATIENCE, true));
  if (!(await Promise.race([saveOpenProject(), late]))) {
    toast('当前项目保存失败，已取消恢复', true);
    return;
  }
  let restored: ProjectRecord | undefined;
  await run(RESTORE, '恢复', '项目恢复失败', async () => {
    const accountId = account()?.id ?? '';
    const answer = await request('project:restoreBackup', { accountId });
    if (answer.ok) {
      // The project belongs to the account that has asked for it.
      const isHere = account()?.id === accountId;
      toast(`项目备份已恢复${isHere ? '' : '到原账号'} · ${formatVersionBytes(answer.bytes)}`);
      if (isHere) restored = answer.project;
    } else if (answer.msg !== 'cancel') {
      toast(answer.msg || '项目恢复失败', true);
    }
  });
  if (!restored) return;
  // It can take long. Who works in another project by then finds this one among the tabs.
  const isAwaited = !tabList().currentProject || openLayers()[0]?.element.id === 'welcome-mask';
  await openProject(restored, { activate: isAwaited });
});

/** Runs a job that an exit would cut off. */
async function run(what: string, job: string, failed: string, work: () => Promise<void>): Promise<void> {
  running.add(what);
  updateWelcome();
  try {
    await lasting({ scope: null, running: 1, job }, work());
  } catch (failure) {
    toast(`${failed}：${failureText(failure)}`, true);
  } finally {
    running.delete(what);
    updateWelcome();
  }
}
