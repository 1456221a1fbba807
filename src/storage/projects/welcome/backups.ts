import { html, type TemplateResult } from 'lit-html';
import { failureText } from '../../../contract/plain';
import { request } from '../../../desktop/seam';
import { lasting } from '../../../shell/lasting-work';
import { account } from '../../../shell/session';
import { toast } from '../../../shell/toast';
import { userAction } from '../../../shell/user-action';
import { saveOpenProject } from '../../canvas/saving';
import { formatVersionBytes } from '../../versions/format';
import { openProject } from '../opening';
import { tabList } from '../tab-list';
import { updateWelcome } from './welcome-dialog';

/** What is being done, also while the dialog is closed. */
const running = { backup: false, restore: false };

export function backupButtons(): TemplateResult {
  const isOpen = tabList().currentProject !== null;
  return html`
    <button
      id="btn-backup-project"
      class="button quiet"
      type="button"
      title=${isOpen ? '备份当前项目的画布、版本和原图' : '打开项目后可创建完整备份'}
      ?disabled=${!isOpen || running.backup}
      @click=${backupCurrentProject}
    >
      ${running.backup ? '备份中…' : '备份当前项目'}
    </button>
    <button
      id="btn-restore-backup"
      class="button quiet"
      type="button"
      title="从完整项目备份恢复为新项目"
      ?disabled=${running.restore}
      @click=${restoreProjectFromBackup}
    >
      ${running.restore ? '恢复中…' : '从备份恢复'}
    </button>
  `;
}

async function backupCurrentProject(): Promise<void> {
  const projectPath = tabList().currentProject?.path;
  if (!projectPath) {
    toast('请先打开需要备份的项目', true);
    return;
  }
  await run('backup', '项目备份失败', async () => {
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
  if (!(await saveOpenProject())) {
    toast('当前项目保存失败，已取消恢复', true);
    return;
  }
  await run('restore', '项目恢复失败', async () => {
    const accountId = account()?.id ?? '';
    const answer = await request('project:restoreBackup', { accountId });
    if (answer.ok) {
      // The project belongs to the account that has asked for it.
      const isHere = account()?.id === accountId;
      toast(`项目备份已恢复${isHere ? '' : '到原账号'} · ${formatVersionBytes(answer.bytes)}`);
      if (isHere) await openProject(answer.project);
    } else if (answer.msg !== 'cancel') {
      toast(answer.msg || '项目恢复失败', true);
    }
  });
});

async function run(action: keyof typeof running, failed: string, work: () => Promise<void>): Promise<void> {
  running[action] = true;
  updateWelcome();
  const job = action === 'backup' ? '备份任务' : '恢复任务';
  try {
    await lasting({ scope: null, running: 1, job }, work());
  } catch (failure) {
    toast(`${failed}：${failureText(failure)}`, true);
  } finally {
    running[action] = false;
    updateWelcome();
  }
}
