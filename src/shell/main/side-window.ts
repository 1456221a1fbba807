import { app, BrowserWindow, type Event, type Session, session } from 'electron';
import { letBrowse } from './browsing';
import { windowIcon } from './identity';
import { refusePermissions } from './permissions';
import { offerTextMenu } from './text-menu';
import { mainWindow } from './window';
import { placeBefore } from './window-size';

interface SideWindow {
  title: string;
  width: number;
  height: number;
  /** Names the cookies and all else that its pages keep, apart from the application's own. `persist:` keeps them for later runs. */
  partition: string;
  /** Whether the user sees it from the start; otherwise from `show()` on. */
  show?: boolean;
  /** Whether a page of `from` may open a window with this address. Without an answer here, any may. */
  mayOpen?: (address: string, from: BrowserWindow) => boolean;
  /** Whether its pages may lead the user to this address. Without an answer here, anywhere. */
  mayGo?: (address: string) => boolean;
  /** The window, or one that was opened from it, has come to this address. */
  arrived?: (address: string, window: BrowserWindow) => void;
}

/**
 * Opens a window for pages from elsewhere beside the main one, with which it closes. They reach nothing of the application.
 * Windows that they open are treated alike, and close with the one that they come from.
 */
export function openSideWindow(options: SideWindow): BrowserWindow {
  const { title, width, height, partition, show = true } = options;
  const main = mainWindow();
  // Whoever has asked for it closed the application meanwhile.
  if (!main) throw new Error('应用窗口已关闭');
  confine(session.fromPartition(partition));
  const window = new BrowserWindow({
    title,
    ...placeBefore(main, { width, height }),
    show,
    ...windowIcon(),
    webPreferences: { ...SEALED, partition },
  });
  const closeToo = () => window.destroy();
  main.once('closed', closeToo);
  window.once('closed', () => main.off('closed', closeToo));
  // The title says what the window is for; its page's own would replace it.
  window.on('page-title-updated', (event) => event.preventDefault());
  follow(window, options);
  return window;
}

/** Its pages put nothing onto this computer, which many try to do with a program of their own. */
function confine(pages: Session): void {
  refusePermissions(pages);
  pages.off('will-download', refuse).on('will-download', refuse);
}

function refuse(event: Event): void {
  event.preventDefault();
}

const SEALED = { sandbox: true, contextIsolation: true, nodeIntegration: false, spellcheck: false };

function follow(window: BrowserWindow, options: SideWindow): void {
  const { mayOpen = () => true, mayGo = () => true, arrived } = options;
  const page = window.webContents;
  const hold = (event: { url: string; preventDefault(): void }) => {
    if (!mayGo(event.url)) event.preventDefault();
  };
  page.on('will-navigate', hold);
  page.on('will-redirect', hold);
  page.on('did-navigate', (_event, address) => arrived?.(address, window));
  page.on('did-navigate-in-page', (_event, address) => arrived?.(address, window));
  page.setWindowOpenHandler(({ url }) =>
    mayOpen(url, window)
      ? // For a link pressed with a key or the middle button, a window is made of these alone.
        {
          action: 'allow',
          overrideBrowserWindowOptions: { webPreferences: { ...SEALED, partition: options.partition } },
        }
      : { action: 'deny' },
  );
  page.on('did-create-window', (opened) => follow(opened, options));
  // A page that asks to stay would hold the window without a word to the user.
  page.on('will-prevent-unload', (event) => event.preventDefault());
  offerTextMenu(window);
  letBrowse(window);
  stayWhileAsked(window);
}

/**
 * The platform closes all windows as soon as it is told to quit, while the main one still asks the user, who may stay.
 * When that one closes, this one does.
 */
function stayWhileAsked(window: BrowserWindow): void {
  let isToQuit = false;
  const noteQuit = () => {
    isToQuit = true;
    setImmediate(() => {
      isToQuit = false;
    });
  };
  app.on('before-quit', noteQuit);
  window.on('close', (event) => {
    if (isToQuit) event.preventDefault();
  });
  window.once('closed', () => app.off('before-quit', noteQuit));
}
