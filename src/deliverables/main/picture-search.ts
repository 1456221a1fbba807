import { setTimeout as sleep } from 'node:timers/promises';
import type { BrowserWindow } from 'electron';

/** How long the search page takes after it has loaded, until it can be used. */
const SETTLING = 2200;
/** How long the search page may take once it stands: some of its pictures may never come. */
const LONG_SETTLING = 8000;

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
  let isGiven = false;
  let loads = 0;
  const offer = async (settling: number) => {
    const load = loads;
    await sleep(settling);
    if (window.isDestroyed() || isGiven || load !== loads) return;
    isGiven = true;
    isGiven = await fillIn(window, picture).catch(() => false);
    if (isGiven) await page.executeJavaScript(`document.querySelector(${JSON.stringify(CAMERA)})?.click()`);
  };
  const tryAfter = (settling: number) => () => void offer(settling).catch(() => {});
  page.on('did-navigate', () => {
    loads += 1;
  });
  page.on('dom-ready', tryAfter(LONG_SETTLING));
  page.on('did-finish-load', tryAfter(SETTLING));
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
