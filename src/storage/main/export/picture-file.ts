import { dialog } from 'electron';
import { fileFailureText } from '../../../desktop/main/disk-troubles';
import { mainWindow } from '../../../shell/main/window';
import { uprightPNG } from '../decoding/decoder';
import { chooseFile, fileNameFor, writeChosenFile } from './chosen-file';

/** Saves a picture where the user wants it. Whatever stands in the way is told here, in the system's own box. */
export async function exportPicture(picture: string | { dataURL: string; name?: string }): Promise<string | null> {
  const { dataURL, name } = typeof picture === 'string' ? { dataURL: picture } : picture;
  const content = await fileContent(dataURL);
  if (!content) {
    await tellUser('warning', {
      message: '这张图还没有读取成可保存的格式',
      detail: '图片内容不是内嵌数据（可能是链接、文件名或还没加载完）。请重新生成、重新导入，或稍等片刻再试。',
    });
    return null;
  }
  const { bytes, extension } = content;
  const type = { type: extension.toUpperCase(), extension };
  const path = await chooseFile('导出图片', fileNameFor(name, '岚筑导出'), type);
  if (!path) return null;
  try {
    await writeChosenFile(path, bytes);
    return path;
  } catch (failure) {
    await tellUser('error', { message: '写入文件失败', detail: fileFailureText(failure) });
    return null;
  }
}

/** A JPEG as it is, anything else as PNG, which is what the file is called; null for what is no picture. */
async function fileContent(dataURL: string): Promise<{ bytes: Buffer; extension: 'jpg' | 'png' } | null> {
  const [start = '', type = ''] = /^data:image\/([\w.+-]+);base64,/i.exec(dataURL) ?? [];
  if (!type) return null;
  const bytes = Buffer.from(dataURL.slice(start.length), 'base64');
  if (type.toLowerCase() === 'jpeg') return { bytes, extension: 'jpg' };
  const png = type.toLowerCase() === 'png' ? bytes : await uprightPNG(bytes);
  return png && { bytes: png, extension: 'png' };
}

async function tellUser(type: 'warning' | 'error', text: { message: string; detail: string }): Promise<void> {
  const box = { type, title: '导出图片失败', ...text };
  const window = mainWindow();
  await (window ? dialog.showMessageBox(window, box) : dialog.showMessageBox(box));
}
