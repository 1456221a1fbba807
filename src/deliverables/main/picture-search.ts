import { setTimeout as sleep } from 'node:timers/promises';
import type { BrowserWindow } from 'electron';

/** How long the search page takes after it has loaded, until it can be used. */
const SETTLING = 2200;

/** Where the marketplace takes a picture. */
const FIELD = '#image-search-custom-file-input, input[type="file"]';

/** What shows the search by picture there. */
const CAMERA = '[class*="camera"], [aria-label*="图片"], [title*="图片"], [class*="imgSearch"], [class*="imageSearch"]';

/**
 * Gives a picture to the first page of a window that takes one: before the search, the marketplace can ask who is there.
 * Where none takes it, the user does it by hand.
 */
export function offerPicture(window: BrowserWindow, picture: string): void {
  const page = window.webContents;
  const offer = async () => {
    await sleep(SETTLING);
    if (window.isDestroyed() || !(await fillIn(window, picture))) return;
    page.off('did-finish-load', tryIt);
    await page.executeJavaScript(`document.querySelector(${JSON.stringify(CAMERA)})?.click()`);
  };
  const tryIt = () => void offer().catch(() => {});
  page.on('did-finish-load', tryIt);
}

async function fillIn({ webContents: page }: BrowserWindow, picture: string): Promise<boolean> {
  const { debugger: protocol } = page;
  if (!protocol.isAttached()) protocol.attach('1.3');
  try {
    const { root } = await protocol.sendCommand('DOM.getDocument', { depth: -1 });
    const { nodeId } = await protocol.sendCommand('DOM.querySelector', { nodeId: root.nodeId, selector: FIELD });
    if (!nodeId) return false;
    // The page is told of the change by that.
    await protocol.sendCommand('DOM.setFileInputFiles', { nodeId, files: [picture] });
    return true;
  } finally {
    if (protocol.isAttached()) protocol.detach();
  }
}
