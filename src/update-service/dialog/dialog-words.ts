import type { UpdatePhase, UpdateSnapshot } from '../../contract/updates';
import { joined } from '../../shell/texts';

/** What the dialog says of a version, beside its news. */
interface DialogWords {
  title: string;
  /** One line: which version runs, and the new one's date and size. */
  about: string;
  /** What has gone wrong; empty for nothing. */
  problem: string;
  hint: string;
  /** The main button. */
  action: string;
  /** The way to the installer without the application's help; empty where there is none. */
  byHand: string;
}

const HINTS: Record<UpdatePhase, string> = {
  idle: '',
  checking: '',
  available: '更新会在后台下载，完成后由你确认安装。',
  downloading: '正在下载更新包，可以继续使用软件。',
  ready: '安装时软件会自动关闭，完成后自动打开，项目与设置不受影响。',
  installing: '软件即将关闭并自动重启，请稍候。',
  error: '软件内下载没能完成，已为你准备好网盘备用入口。',
};

/** After an installation of the same version that has changed nothing. */
const HINTS_AGAIN: Partial<Record<UpdatePhase, string>> = {
  available: '上次安装没有完成，重新下载后会自动安装。请不要同时打开另一个岚筑窗口。',
  ready: '安装包已准备好，点上面按钮重试。安装时软件会关闭，请不要再手动打开。',
};

export function dialogWords(state: UpdateSnapshot): DialogWords {
  const { phase, release, currentVersion, lastInstallError, error } = state;
  const { version = '', releaseDate, size = 0, manualUrl } = release ?? {};
  const again = lastInstallError && state.failedInstallVersion === version ? HINTS_AGAIN[phase] : undefined;
  const sizeLabel = updateSizeLabel(size);
  const actions: Partial<Record<UpdatePhase, string>> = {
    downloading: '取消下载',
    ready: '立即安装并重启',
    installing: '正在安装…',
    error: manualUrl ? '手动下载（网盘）' : '手动下载',
  };
  const problem = error || (again ? lastInstallError : '');
  return {
    title: `${again ? '继续完成更新' : '发现新版本'} ${version}`,
    about: joined(`当前 v${currentVersion}`, releaseDate && `发布于 ${releaseDate}`, sizeLabel),
    problem: problem || (phase === 'error' ? '更新失败' : ''),
    hint: phase === 'error' && !manualUrl ? '' : (again ?? HINTS[phase]),
    action: actions[phase] ?? (sizeLabel ? `立即更新（${sizeLabel}）` : '立即更新'),
    byHand: manualUrl ? '下载慢？用网盘' : again ? '手动下载' : '',
  };
}

function updateSizeLabel(bytes: number): string {
  return bytes > 0 ? `${(bytes / 2 ** 20).toFixed(1)} MB` : '';
}
