import { ClipboardItem, clipboard } from 'electron';
import type { Outcome } from '../../../contract/outcome';
import { mainWindow } from '../../../shell/main/window';
import { uprightPNG } from '../images/decoder';
import { decodeBase64Image } from '../images/image-payload';

/** Puts the picture of a data URL on the system's clipboard. */
export async function writeClipboardImage(dataURL: string): Promise<Outcome> {
  const png = await uprightPNG(decodeBase64Image(dataURL.slice(dataURL.indexOf(',') + 1)));
  if (!png) return { ok: false, msg: '图片格式无法复制' };
  await clipboard.write([new ClipboardItem({ 'image/png': new Blob([new Uint8Array(png)], { type: 'image/png' }) })]);
  return { ok: true };
}

/** Makes the page paste, as Ctrl+V does. Only so it gets files that were copied in the file manager. */
export function pasteIntoPage(): boolean {
  const page = mainWindow()?.webContents;
  if (!page || page.isDestroyed()) return false;
  page.paste();
  return true;
}
