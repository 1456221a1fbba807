import { type BrowserWindow, dialog } from 'electron';

/** A page that ends again this soon after it was loaded anew would go on doing so. */
export const SOON = 60_000;

/** What the recovery does with the window. */
interface RecoveringWindow {
  load: () => void;
  /** Asks the user whether to load the page once more. */
  askToLoad: () => Promise<boolean>;
  end: () => void;
}

/**
 * Brings the page back after its process has ended: at once the first time, on the user's word when it ends
 * again soon after. What was saved is there again once the page has loaded.
 */
export function pageRecovery(window: RecoveringWindow): () => Promise<void> {
  let lastLoad = Number.NEGATIVE_INFINITY;
  return async () => {
    if (Date.now() - lastLoad < SOON && !(await window.askToLoad())) {
      window.end();
      return;
    }
    lastLoad = Date.now();
    window.load();
  };
}

export async function askToLoadAgain(window: BrowserWindow): Promise<boolean> {
  const { response } = await dialog.showMessageBox(window, {
    type: 'error',
    title: '岚筑 VIRDA Studio',
    message: '页面再次意外停止',
    detail: '已保存的内容不受影响。可以重新载入页面，或者退出后再启动。',
    buttons: ['重新载入', '退出'],
    defaultId: 0,
    cancelId: 1,
    noLink: true,
  });
  return response === 0;
}
