import { asFileName } from '../../../contract/file-names';
import { answered } from '../../../contract/outcome';
import { failureText } from '../../../contract/plain';
import { request } from '../../../desktop/seam';
import type { CanvasNode } from '../../stage/canvas-node';
import { originalOutputDataURL } from '../../stage/media/outputs';
import { canvasOf, isStoredPicture, loadImageElement } from '../../stage/media/pictures';
import { getImageRuntime } from '../../stage/media/runtimes';
import { mediaNodeSource } from '../../stage/media/sources';
import { projectScope } from '../../stage/project-scope';
import { say } from '../../stage/say';

/** Lets the user save a picture through the system's dialog. Answers its path; empty when cancelled. */
export async function savePngViaDialog(dataURL: string, name: string): Promise<string> {
  return (await request('export:png', { dataURL, name: sanitizeImageFileName(name) })) ?? '';
}

/** What the user calls a picture, as the name of its file. */
function sanitizeImageFileName(name: string): string {
  return asFileName(name, 80) || '岚筑导出';
}

/** Any picture's data: of a stored file of the open project, or of an address. Empty for an empty source. */
export async function ensureImageDataURL(source: string): Promise<string> {
  return !source || source.startsWith('data:image/') ? source : srcToDataURL(source);
}

export async function srcToDataURL(source: string): Promise<string> {
  try {
    if (isStoredPicture(source)) return (await getImageRuntime()?.readDataURL(source)) ?? '';
    return canvasOf(await loadImageElement(source)).toDataURL();
  } catch (cause) {
    throw new Error(`图片加载失败（来源：${source.slice(0, 60)}）`, { cause });
  }
}

/** Lets the user save the original of a node's picture, turned and mirrored as the canvas shows it. */
export async function downloadImageByNode(node: CanvasNode, fileName: string): Promise<void> {
  // Of a file that is gone, the canvas still has a small copy: nobody should take that home for the original.
  const original = originalOutputDataURL(node)
    .then(ensureImageDataURL)
    .catch((failure) => {
      console.warn('[list] a picture cannot be read', failure);
      return '';
    });
  await downloadForUser(original, fileName, '这张图没有可下载的原图');
}

/** Lets the user save a picture that is still being read, and tells what has come of it: `missing` when there is none. */
export async function downloadForUser(reading: Promise<string>, fileName: string, missing: string): Promise<void> {
  try {
    const dataURL = await reading;
    const path = dataURL && (await savePngViaDialog(dataURL, fileName));
    if (!dataURL) say(missing, true);
    else if (path) say(`图片已导出：${path}`);
  } catch (failure) {
    say(`下载失败：${failureText(failure)}`, true);
  }
}

/** Puts a picture on the system's clipboard, and answers its mark there; fails with a message for the user. */
export async function copyImageSrcToClipboard(source: string): Promise<string> {
  const dataURL = await ensureImageDataURL(source);
  if (!dataURL) throw new Error('没有可读取的图片');
  const answer = answered(await request('clipboard:writeImage', dataURL));
  return answer.mark;
}

/** Shows the file of a node's picture in the system's file manager, or that of another of its results. */
export async function revealImageInFolder(node: CanvasNode | undefined, source = mediaNodeSource(node)): Promise<void> {
  const refusal = await reveal(source);
  say(refusal ?? '已在文件夹中定位', refusal !== null);
}

/** Answers why the file cannot be shown; null when it is. */
async function reveal(name: string): Promise<string | null> {
  const project = projectScope()?.project;
  if (!project) return '还没有打开项目';
  if (!name) return '这张图没有文件可以定位';
  if (!isStoredPicture(name)) return '这张图还没存进项目文件夹，先在画布上保存后再试';
  const answer = await request('project:revealImage', { projectPath: project.path, name });
  return answer.ok ? null : answer.msg;
}
