/*
 * Sets up the parts of the window once and leads to the first screen. The agreement and the
 * sign-in get their handlers before any screen can show, while the walk through the screens goes
 * on by itself beside the remaining set-up.
 */
import { listen, request } from '../desktop/seam';
import { startAvatars } from './avatars';
import { logBoot } from './boot-log';
import { startChrome } from './chrome/start-chrome';
import { startDiagnostics } from './diagnostics/start-diagnostics';
import { startExitQuestion } from './exit-question';
import { startKeyboard } from './keys/keyboard';
import { startSettings } from './settings/start-settings';
import { showAgreement, startAgreement } from './start-screens/agreement';
import { bootAnswer } from './start-screens/boot-answer';
import { bundledFontsReady } from './start-screens/fonts';
import { initAuthMemory, startSignIn } from './start-screens/sign-in';
import { startSplash } from './start-screens/splash';
import { restoreTheme } from './theme';
import { toast } from './toast';
import { startWindowControls } from './window-controls';
import { publishShell } from './window-objects';

/** Starts the window's frame and walks through the first screens: agreement, splash, sign-in, app. */
export function startShell(): void {
  // Begins the loading early; the splash later waits for this same promise.
  void bundledFontsReady();
  restoreTheme();
  startKeyboard();
  startAgreement();
  startAvatars();
  startSignIn();
  // Runs only up to its first `await` here, so everything below is bound and listening before a
  // screen appears.
  void showFirstScreen();
  logBoot('app 已加载');
  startChrome();
  startSettings();
  startWindowControls();
  startExitQuestion();
  startDiagnostics();
  publishShell();
  listen('engines:unreadable', () =>
    toast('已保存的引擎密钥暂时无法解密，原文件保留不动。请解锁系统钥匙串后重新启动，或重新填写密钥', true, 8000),
  );
  listen('window:safe-render-mode', () => toast('上次启动异常，已进入安全渲染模式；本次正常退出后会自动恢复', true));
}

async function showFirstScreen(): Promise<void> {
  // Without an answer nobody knows whether the user has agreed, so the agreement shows again.
  const accepted = await bootAnswer('协议状态读取失败', request('eula:check'), false);
  // Fills the sign-in form before either screen shows. Two silent requests delay it by 10 seconds
  // each.
  await initAuthMemory();
  if (accepted) await startSplash();
  else showAgreement();
}
