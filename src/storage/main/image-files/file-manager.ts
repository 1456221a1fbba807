import { stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { shell } from 'electron';
import type { Outcome } from '../../../contract/outcome';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { exists } from '../../../desktop/main/durable-files';
import { placeIn } from '../../../desktop/main/links';
import { contentPath, isBareFileName } from '../file-names';

/** Opens the project's folder, or one in it, in the system's file manager. */
export async function openProjectFolder(projectPath: string, sub = ''): Promise<Outcome<{ path: string }>> {
  try {
    const path = await placeIn(projectPath, sub);
    // A file of that name would be opened in its program, or run.
    const isFolder = await stat(path).then(
      (found) => found.isDirectory(),
      () => false,
    );
    if (!isFolder) return { ok: false, msg: `文件夹不存在：${path}` };
    if (await isBundle(path)) {
      shell.showItemInFolder(path);
      return { ok: true, path };
    }
    const refusal = await shell.openPath(path);
    return refusal ? { ok: false, msg: refusal } : { ok: true, path };
  } catch (failure) {
    return { ok: false, msg: `打开文件夹失败：${fileFailureText(failure)}` };
  }
}

/** Shows a stored picture in the system's file manager. */
export async function revealImage(projectPath: string, name: string): Promise<Outcome<{ path: string }>> {
  if (!isBareFileName(name)) return { ok: false, msg: '这张图还没保存到项目文件夹（粘贴或导入的图需要先保存）' };
  try {
    const path = await contentPath(projectPath, name);
    if (!(await exists(path))) return { ok: false, msg: `这张图还没保存到项目文件夹：${name}` };
    shell.showItemInFolder(path);
    return { ok: true, path };
  } catch (failure) {
    return { ok: false, msg: `打开文件夹失败：${fileFailureText(failure)}` };
  }
}

/** Whether macOS may take a folder for a program, and opening would start it. Names that only look so are rare. */
async function isBundle(path: string): Promise<boolean> {
  return process.platform === 'darwin' && (extname(path) !== '' || (await exists(join(path, 'Contents'))));
}
