import { createHash } from 'node:crypto';
import { ClipboardItem, clipboard } from 'electron';
import type { Outcome } from '../../../contract/outcome';
import type { ClipboardContent } from '../../../contract/requests';
import { turnsByKey } from '../../../contract/turns';
import { mainWindow } from '../../../shell/main/window';
import { uprightPNG } from '../decoding/decoder';
import { decodeBase64Image } from '../images/image-payload';

/** What files are called that were copied in the system's file manager. */
const FILES = process.platform === 'darwin' ? 'text/uri-list' : 'electron application/osclipboard;format="FileNameW"';

const { inTurn } = turnsByKey();
let copyings = 0;

/**
 * Puts the picture of a data URL on the system's clipboard, unless something else is copied meanwhile, here or in another
 * program.
 */
export function writeClipboardImage(dataURL: string): Promise<Outcome<{ mark: string }>> {
  copyings += 1;
  const copying = copyings;
  return inTurn('clipboard', () => write(dataURL, () => copying === copyings));
}

/** What lies there once all copying has ended. A picture with the known mark is left out. */
export function readClipboard(known?: string): Promise<ClipboardContent> {
  return inTurn('clipboard', () => read(known));
}

async function write(dataURL: string, isLast: () => boolean): Promise<Outcome<{ mark: string }>> {
  // What is found there later has come later.
  clipboard.clear();
  const cleared = await formatsThere();
  const png = await uprightPNG(decodeBase64Image(dataURL.slice(dataURL.indexOf(',') + 1)), { isBrief: true });
  if (!png) return { ok: false, msg: '图片格式无法复制' };
  if (!isLast() || (await formatsThere()) !== cleared) return { ok: true, mark: '' };
  await clipboard.write([new ClipboardItem({ 'image/png': new Blob([new Uint8Array(png)], { type: 'image/png' }) })]);
  // The system keeps the picture in a form of its own.
  const { mark } = await read().catch(() => ({ mark: '' }));
  return { ok: true, mark };
}

async function formatsThere(): Promise<string> {
  const items = await clipboard.read().catch(() => []);
  return items.flatMap(({ types }) => types).join();
}

async function read(known?: string): Promise<ClipboardContent> {
  const items = await clipboard.read();
  const formats = items.flatMap(({ types }) => types);
  const hasFiles = await clipboard.has(FILES).catch(() => false);
  if (hasFiles) formats.push('files');
  // Beside its files, macOS has a picture of their icon.
  if (hasFiles && process.platform === 'darwin') return { formats, dataURL: '', mark: '' };
  const picture = await items.find(({ types }) => types.includes('image/png'))?.getType('image/png');
  const bytes = picture && Buffer.from(await picture.arrayBuffer());
  if (!bytes?.length) return { formats, dataURL: '', mark: '' };
  const mark = createHash('sha256').update(bytes).digest('hex');
  return { formats, dataURL: mark === known ? '' : `data:image/png;base64,${bytes.toString('base64')}`, mark };
}

/** Makes the page paste, as Ctrl+V does. Only so it gets files that were copied in the file manager. */
export function pasteIntoPage(): boolean {
  const page = mainWindow()?.webContents;
  if (!page || page.isDestroyed()) return false;
  page.paste();
  return true;
}
