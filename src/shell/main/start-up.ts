import { app, BrowserWindow, dialog, Menu } from 'electron';
import { failureText } from '../../contract/plain';
import { applicationPath, closeUserData } from '../../desktop/main/files';
import { type PageRoute, registerPageScheme, servePage } from '../../desktop/main/page-protocol';
import { installCrashHooks } from './crash-log';
import * as crashReports from './crash-reports';
import { tellMissingFile } from './development';
import { useDevelopmentIdentity, useInstalledIdentity, usePlainUserAgent } from './identity';
import { quitWithLastWindow } from './leaving';
import { holdQuitFor, type QuitStep } from './quitting';
import { finishRuntimeHealth, safeRenderMode, startRuntimeHealth } from './runtime-health';
import { createWindow, mainWindow, showWindow } from './window';

/** What the subsystems add to the main process. */
interface Subsystems {
  /** Each registers the requests that one subsystem answers. */
  requests: Array<() => void>;
  /** What the page finds beside its own files, by the first folder of the address. */
  routes: Record<string, PageRoute>;
  /** Run in order once the window has been created. */
  startSteps: Array<() => void>;
  quitSteps: QuitStep[];
}

/**
 * Starts the application. The order matters: nothing may touch the user data before the identity is settled and
 * the lock is held. It must not wait for the platform to be ready, which in turn waits for this to return.
 */
export function startApplication(subsystems: Subsystems): Promise<void> {
  return begin(subsystems).catch(giveUp);
}

async function begin(subsystems: Subsystems): Promise<void> {
  if (app.isPackaged) useInstalledIdentity();
  else useDevelopmentIdentity();
  usePlainUserAgent();
  await crashReports.init(app);
  app.commandLine.appendSwitch('autoplay-policy', 'no-user-gesture-required');
  // The page's own measure of its memory is otherwise rounded and late.
  app.commandLine.appendSwitch('enable-precise-memory-info');
  // On a connection that several requests share, the network sends a request again when the connection breaks, and an AI
  // service may have done the work already.
  app.commandLine.appendSwitch('disable-http2');
  app.commandLine.appendSwitch('disable-quic');
  const debuggingPort = process.env.VD_CDP_PORT;
  if (debuggingPort) app.commandLine.appendSwitch('remote-debugging-port', debuggingPort);
  if (!app.requestSingleInstanceLock()) {
    app.quit();
    return;
  }
  guarded(closeUserData);
  startRuntimeHealth(process.argv.includes('--safe-mode'));
  if (safeRenderMode()) app.disableHardwareAcceleration();
  installCrashHooks();
  registerPageScheme();
  for (const register of subsystems.requests) register();
  holdQuitFor(subsystems.quitSteps, finishRuntimeHealth);
  followPlatform();
  app
    .whenReady()
    .then(() => {
      removeMenu();
      const tellMissing = app.isPackaged ? undefined : tellMissingFile;
      servePage(applicationPath('out', 'renderer'), subsystems.routes, tellMissing);
      createWindow();
      for (const start of subsystems.startSteps) guarded(start);
    })
    .catch(giveUp);
}

/** Without a window nobody could end the process, and it would keep the lock. */
function giveUp(failure: unknown): void {
  console.error('[start]', failure);
  dialog.showErrorBox('岚筑 VIRDA Studio 无法启动', failureText(failure));
  app.exit(1);
}

function followPlatform(): void {
  quitWithLastWindow();
  app.on('activate', (_event, hasVisibleWindows) => {
    if (!app.isReady()) return;
    const window = mainWindow();
    if (!window) createWindow();
    // A click on the Dock's icon does not bring back by itself what was minimised there.
    else if (!hasVisibleWindows || window.isMinimized()) showWindow();
  });
  app.on('second-instance', () => {
    if (mainWindow()) showWindow();
    // The main window has closed while a book is still being printed in another: the user goes on here.
    else if (BrowserWindow.getAllWindows().length > 0) createWindow();
  });
}

/** The platform's usual menu has shortcuts that reload or zoom the page. macOS needs one for copy and paste. */
function removeMenu(): void {
  const menu =
    process.platform === 'darwin' ? Menu.buildFromTemplate([{ role: 'appMenu' }, { role: 'editMenu' }]) : null;
  Menu.setApplicationMenu(menu);
}

function guarded(start: () => void): void {
  try {
    start();
  } catch (failure) {
    console.error('[start]', failure);
  }
}
