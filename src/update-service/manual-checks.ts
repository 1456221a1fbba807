import { html, render } from 'lit-html';
import type { UpdateSnapshot } from '../contract/updates';
import { request } from '../desktop/seam';
import { appVersion } from '../shell/app-version';
import { settingRow } from '../shell/settings/setting-rows';
import { toast } from '../shell/toast';
import { showAskedFor } from './dialog/update-dialog';

/** How a check that the user has asked for has ended. */
type Found = { version: string; isLatest: boolean } | { problem: string; why: string };

/** Looks for a new version, and shows it or says that there is none. */
export async function checkForUpdatesManually(): Promise<Found> {
  const found = await lookForUpdate();
  if ('problem' in found) toast(found.problem, true);
  else if (found.isLatest) toast(`已是最新版本 v${found.version}`);
  return found;
}

/** Fills the row of the settings from which the user looks for a new version. */
export function fillCheckRow(row: HTMLElement): void {
  const draw = (description: string, isChecking = false) => {
    const button = html`
      <button id="btn-about-check-update" class="button" type="button" ?disabled=${isChecking} @click=${check}>
        ${isChecking ? '检查中…' : '检查更新'}
      </button>
    `;
    render(settingRow('检查更新', description, button), row);
  };
  const first = `当前版本 ${appVersion()} · 每 6 小时自动检查一次`;
  const check = async () => {
    draw(first, true);
    const found = await checkForUpdatesManually();
    const time = new Date().toLocaleTimeString('zh-CN', { hour: '2-digit', minute: '2-digit' });
    if ('problem' in found) draw(`检查失败${found.why}`);
    else draw(found.isLatest ? `已是最新版本 v${found.version} · ${time}` : '发现新版本，正在打开更新窗口…');
  };
  draw(first);
}

async function lookForUpdate(): Promise<Found> {
  try {
    const answer = await request('update:check', { manual: true });
    if (!answer.ok) return failed(answer.error);
    const { state } = answer;
    if (isUnderWay(state)) {
      showAskedFor(state);
      return { version: state.currentVersion, isLatest: false };
    }
    return state.error ? failed(state.error) : { version: state.currentVersion, isLatest: true };
  } catch {
    return { problem: '检查更新失败', why: '，请检查网络后重试' };
  }
}

function failed(problem: string): Found {
  return { problem, why: `：${problem}` };
}

/** Whether there is something to be seen: a new version, or what is being done for it. */
function isUnderWay({ phase, release }: UpdateSnapshot): boolean {
  return release !== null && ['available', 'ready', 'downloading', 'installing'].includes(phase);
}
