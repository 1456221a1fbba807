import { type BrowserWindow, dialog, type Input, Menu, type WebContents } from 'electron';

/** What the platform calls a load that gave way to another one, or was held back. */
const GAVE_WAY = -3;

/**
 * Lets the user find their way in a window that shows nothing but its page: back, forth and anew by keys, by the mouse's own
 * buttons and by a menu. Of a page that cannot be had, the platform shows nothing: they are told, and can try again.
 */
export function letBrowse(window: BrowserWindow): void {
  const page = window.webContents;
  window.on('app-command', (_event, command) => {
    if (command === 'browser-backward') page.navigationHistory.goBack();
    if (command === 'browser-forward') page.navigationHistory.goForward();
  });
  page.on('before-input-event', (event, input) => {
    const step = stepOf(input, page);
    if (!step) return;
    event.preventDefault();
    step();
  });
  page.on('context-menu', (_event, { isEditable }) => {
    if (isEditable) return;
    const { navigationHistory: history } = page;
    Menu.buildFromTemplate([
      { label: '后退', enabled: history.canGoBack(), click: () => history.goBack() },
      { label: '前进', enabled: history.canGoForward(), click: () => history.goForward() },
      { label: '重新载入', click: () => page.reload() },
    ]).popup({ window });
  });

  const ask = async (message: string, again: () => unknown) => {
    const { response } = await dialog.showMessageBox(window, {
      type: 'warning',
      message,
      detail: '请检查网络连接，然后重新载入。',
      buttons: ['重新载入', '取消'],
      defaultId: 0,
      cancelId: 1,
      noLink: true,
    });
    if (response === 0 && !window.isDestroyed()) again();
  };
  page.on('did-fail-load', (_event, code, _name, address, isMainFrame) => {
    // Whoever closes the window meanwhile ends the loading.
    if (isMainFrame && code !== GAVE_WAY) void ask('网页打不开', () => page.loadURL(address).catch(() => {}));
  });
  page.on('render-process-gone', () => {
    if (!window.isDestroyed()) void ask('网页意外停止', () => page.reload());
  });
}

/** Where a key leads; nothing for one that belongs to the page. */
function stepOf({ type, key, alt, control, meta }: Input, page: WebContents): (() => void) | undefined {
  if (type !== 'keyDown') return;
  if (key === 'F5' || (key.toLowerCase() === 'r' && (control || meta))) return () => page.reload();
  if (alt && key === 'ArrowLeft') return () => page.navigationHistory.goBack();
  if (alt && key === 'ArrowRight') return () => page.navigationHistory.goForward();
}
