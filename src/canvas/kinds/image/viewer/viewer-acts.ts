import { failureText } from '../../../../contract/plain';
import { asDataURL } from '../../../../shell/workers/off-screen';
import { bakeAside, readShownPicture } from '../../../stage/media/outputs';
import { isStoredPicture } from '../../../stage/media/pictures';
import type { MenuEntry } from '../../../stage/menu/popup-menu';
import { nodeById } from '../../../stage/node-list';
import { projectScope } from '../../../stage/project-scope';
import { say } from '../../../stage/say';
import { copyImageSrcToClipboard, downloadForUser, ensureImageDataURL, revealImageInFolder } from '../file-actions';
import { type LightboxItem, thumbAddress } from './gallery';

/** What the viewer's own menu offers for the picture on view. */
export function menuFor(item: LightboxItem): MenuEntry[] {
  // What belongs to a node and has no file yet can still get one; the user is told how.
  const hasFile = item.nodeId !== '' || isStoredPicture(item.src);
  return [
    { id: 'download', label: '下载图片', icon: 'import', run: () => downloadPicture(item) },
    { id: 'copy', label: '复制图片', run: () => copyPicture(item) },
    ...(hasFile
      ? [{ id: 'folder', label: '在文件夹中显示', icon: 'external' as const, run: () => revealPicture(item) }]
      : []),
  ];
}

/** Lets the user save the original as the canvas turns it, or what there is of it. */
export function downloadPicture(item: LightboxItem): Promise<void> {
  const reading = originalOf(item).then((original) => original || smallCopyOf(item));
  return downloadForUser(reading, item.label, '没有可下载的图片');
}

/** The one on view: its node can show another one by now. */
async function originalOf({ nodeId, src, turned }: LightboxItem): Promise<string> {
  const scope = nodeId && projectScope();
  const seen = scope ? await readShownPicture(scope, { source: src, ...turned }).catch(unread) : '';
  return seen || ensureImageDataURL(src).catch(unread);
}

async function smallCopyOf(item: LightboxItem): Promise<string> {
  const address = thumbAddress(item, 1024);
  const read = async () => asDataURL(await (await fetch(address ?? '')).blob());
  const dataURL = address ? await read().catch(unread) : '';
  if (!dataURL) return '';
  say('原图暂时读不出来，已按当前预览导出（分辨率较低）');
  const turned = await bakeAside(dataURL, { ...item.turned, maxEdge: 0, type: 'image/png' }, true).catch(unread);
  return turned || dataURL;
}

function unread(failure: unknown): string {
  console.warn('[lightbox] a picture cannot be read', failure);
  return '';
}

async function copyPicture(item: LightboxItem): Promise<void> {
  try {
    await copyImageSrcToClipboard(await originalOf(item));
    say('图片已复制到剪贴板');
  } catch (failure) {
    say(`复制失败：${failureText(failure)}`, true);
  }
}

async function revealPicture({ nodeId, src }: LightboxItem): Promise<void> {
  const node = nodeById(nodeId);
  if (node || !nodeId) await revealImageInFolder(node, src);
  else say('这张图没有对应的画布节点', true);
}
