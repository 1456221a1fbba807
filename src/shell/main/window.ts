import { app, BrowserWindow, session } from 'electron';
import { failureText } from '../../contract/plain';
import { applicationPath } from '../../desktop/main/files';
import { PAGE_ORIGIN } from '../../desktop/main/page-protocol';
import { send } from '../../desktop/main/seam';
import { type CloseHandshake, closeHandshake } from './close-handshake';
import { helpDevelopment } from './development';
import { windowIcon } from './identity';
import { noteCloseQuestion } from './leaving';
import { askToLoadAgain, pageRecovery } from './page-recovery';
import { refusePermissions } from './permissions';
import { safeRenderMode } from './runtime-health';
import { offerTextMenu } from './text-menu';
import { followShutdown } from './uninterrupted';
import { followScreens, windowSizes } from './window-size';

interface MainWindow {
  window: BrowserWindow;
  closing: CloseHandshake;
}

/** How many milliseconds the window waits for its page to be drawn. */
const READY_LIMIT = 3000;

let open: MainWindow | null = null;

/** The one main window; null before it is there and after it has closed. */
export function mainWindow(): BrowserWindow | null {
  return open?.window ?? null;
}

export function createWindow(): void {
  const window = new BrowserWindow({
    title: app.isPackaged ? '岚筑 VIRDA Studio' : '岚筑 VIRDA Studio（开发版）',
    ...windowSizes(),
    show: false,
    backgroundColor: '#141414',
    frame: false,
    autoHideMenuBar: true,
    ...windowIcon(),
    webPreferences: {
      preload: applicationPath('out', 'preload', 'index.cjs'),
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      // The dictionaries would be fetched from outside.
      spellcheck: false,
    },
  });
  const page = window.webContents;
  const closing = closeHandshake({
    pageStands: () => !page.isCrashed() && !page.isLoadingMainFrame(),
    ask() {
      noteCloseQuestion();
      send(page, 'window:close-request');
    },
    end: () => window.destroy(),
  });
  const load = () => {
    if (window.isDestroyed()) return;
    const address = `${PAGE_ORIGIN}/${process.env.VD_NO_SPLASH === '1' ? '?no-splash' : ''}`;
    window.loadURL(address).catch((failure) => console.error(`[window] ${failureText(failure)}`));
  };
  const recover = pageRecovery({ load, askToLoad: () => askToLoadAgain(window), end: () => window.destroy() });

  open = { window, closing };
  window.on('close', (event) => {
    if (!closing.mayClose()) event.preventDefault();
  });
  window.on('closed', () => {
    closing.closed();
    open = null;
  });
  page.on('render-process-gone', () => {
    if (!closing.pageGone() && !window.isDestroyed()) recover();
  });
  // The title says which build this is; the page's own would replace it.
  window.on('page-title-updated', (event) => event.preventDefault());
  showOnceReady(window);
  reportWindowState(window);
  followScreens(window);
  followShutdown(window);
  confinePage(window);
  offerTextMenu(window);
  if (!app.isPackaged) helpDevelopment(page, load);
  load();
}

/** Closes the window without asking the page. */
export function forceClose(): boolean {
  if (!open) return false;
  open.closing.allow();
  open.window.close();
  return true;
}

/** The page has taken the close request and will answer it. */
export function closeTaken(): void {
  open?.closing.taken();
}

/** Brings the window to the front. */
export function showWindow(): void {
  const window = mainWindow();
  if (!window) return;
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}

/** Before its page is drawn, a window without a frame is a white flash. A page that never is must not hide the window. */
function showOnceReady(window: BrowserWindow): void {
  const show = () => {
    clearTimeout(late);
    if (!window.isDestroyed() && !window.isVisible()) window.show();
  };
  const late = setTimeout(show, READY_LIMIT);
  window.once('ready-to-show', show);
}

function reportWindowState(window: BrowserWindow): void {
  const page = window.webContents;
  const sendMaximized = () => send(page, 'window:maximized-state', window.isMaximized());
  const sendFullScreen = () => send(page, 'window:fullscreen-state', window.isFullScreen());
  window.on('maximize', sendMaximized);
  window.on('unmaximize', sendMaximized);
  window.on('enter-full-screen', sendFullScreen);
  window.on('leave-full-screen', sendFullScreen);
  page.on('did-finish-load', () => {
    sendMaximized();
    sendFullScreen();
    if (safeRenderMode()) send(page, 'window:safe-render-mode');
  });
}

/** The page stays the application's own: it goes nowhere, opens nothing, and is allowed nothing but to copy texts. */
function confinePage(window: BrowserWindow): void {
  const page = window.webContents;
  page.on('will-navigate', (event) => event.preventDefault());
  page.on('will-redirect', (event) => event.preventDefault());
  page.setWindowOpenHandler(() => ({ action: 'deny' }));
  refusePermissions(session.defaultSession);
}
