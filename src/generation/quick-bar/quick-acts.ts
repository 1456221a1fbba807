import { changeFields } from '../../canvas/editing/history/fields';
import { copyImageSrcToClipboard, revealImageInFolder, savePngViaDialog } from '../../canvas/kinds/image/file-actions';
import { pictureName } from '../../canvas/kinds/image/image-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { rememberedMediaOutput } from '../../canvas/stage/media/output-cache';
import { mediaNodeSizeForOutput, mediaOutputCacheKey, originalOutputDataURL } from '../../canvas/stage/media/outputs';
import { say } from '../../canvas/stage/say';
import { transformer } from '../../canvas/stage/stage';
import type { IconName } from '../../shell/icons';
import { isMirrored, turnPicture } from './turning';

/** Something that can be done with the one selected picture. */
export interface QuickAct {
  key: string;
  icon: IconName;
  tip(node: CanvasNode): string;
  /** For what is switched on and off. */
  isOn?(node: CanvasNode): boolean;
  run(node: CanvasNode): unknown;
  /** The bar has done its work then. */
  isLast?: true;
}

/** Pictures with a longer side of so many pixels take a while to leave the canvas. */
const LARGE = 3000;

export const LEFT_ACTS: readonly QuickAct[] = [
  {
    key: 'flipH',
    icon: 'flipH',
    tip: () => '水平翻转',
    isOn: (node) => isMirrored(node, 'flipH'),
    run: (node) => turnPicture(node, 'flipH'),
  },
  {
    key: 'flipV',
    icon: 'flipV',
    tip: () => '垂直翻转',
    isOn: (node) => isMirrored(node, 'flipV'),
    run: (node) => turnPicture(node, 'flipV'),
  },
  { key: 'rotL', icon: 'rotateLeft', tip: () => '左转 90°', run: (node) => turnPicture(node, 'rotL') },
  { key: 'rotR', icon: 'rotateRight', tip: () => '右转 90°', run: (node) => turnPicture(node, 'rotR') },
];

export const RIGHT_ACTS: readonly QuickAct[] = [
  {
    key: 'lock',
    icon: 'lock',
    tip: () => `等比缩放：${transformer().keepRatio() ? '开' : '关'}`,
    isOn: () => transformer().keepRatio(),
    // It holds for every picture, and until the application closes.
    run: () => transformer().keepRatio(!transformer().keepRatio()),
  },
  {
    key: 'favorite',
    icon: 'favorite',
    tip: ({ vdFavorite }) => (vdFavorite ? '取消收藏' : '收藏'),
    isOn: ({ vdFavorite }) => !!vdFavorite,
    run: toggleFavorite,
  },
  { key: 'copy', icon: 'copy', tip: () => '复制图片', run: copyPicture, isLast: true },
  { key: 'download', icon: 'import', tip: () => '下载图片', run: downloadPicture, isLast: true },
  { key: 'folder', icon: 'folder', tip: () => '在文件夹中显示', run: (node) => revealImageInFolder(node) },
];

function toggleFavorite(node: CanvasNode): void {
  const { vdFavorite } = node;
  changeFields(node, { vdFavorite: !vdFavorite }, vdFavorite ? '已取消收藏' : '图片已收藏到项目资源');
}

async function copyPicture(node: CanvasNode): Promise<void> {
  await copyImageSrcToClipboard(await mediaQuickDataURL(node));
  say('图片已复制到剪贴板');
}

async function downloadPicture(node: CanvasNode): Promise<void> {
  const path = await savePngViaDialog(await mediaQuickDataURL(node), pictureName(node) || '图片');
  if (path) say(`图片已导出：${path}`);
}

/** The picture at its full size, as the canvas turns it. The first time, a large one takes a while. */
async function mediaQuickDataURL(node: CanvasNode): Promise<string> {
  const { w, h } = mediaNodeSizeForOutput(node);
  if (Math.max(w, h) >= LARGE && !rememberedMediaOutput(mediaOutputCacheKey(node))) say('正在处理高清图片，请稍候…');
  const dataURL = await originalOutputDataURL(node);
  if (!dataURL) throw new Error('原图读取失败，请检查图片文件或磁盘是否还在');
  return dataURL;
}
