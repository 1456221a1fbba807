import { clonePlain } from '../../../contract/plain';
import { isImageNode } from '../../kinds/image/image-node';
import type { UpscaleMetadata } from '../../kinds/image/upscale-metadata';
import { mediaNodeSizeForOutput, mediaOutputDataURL } from '../../stage/media/outputs';
import { cardPreviewDataURL, displayThumbDataURL } from '../../stage/media/previews';
import { mediaNodeSource } from '../../stage/media/sources';
import type { CanvasNode } from '../../stage/node-kinds';
import { say } from '../../stage/say';
import { selection } from '../../stage/selection';
import { currentRoom } from '../../stage/state-sections';
import { isComparableNode, setSelection } from './selection';

/** A picture of the canvas as other tools take it over. */
interface MediaInfo {
  id: string;
  /** Turned and mirrored as the canvas shows it. */
  dataURL: string;
  label: string;
  room: string;
  w: number;
  h: number;
  upscale: UpscaleMetadata | null;
}

/** The only selected node, when it is a picture. */
export function activeMediaNode(): CanvasNode | null {
  const [node, ...others] = selection();
  return node && others.length === 0 && isComparableNode(node) ? node : null;
}

export function selectedMediaId(): string | null {
  return activeMediaNode()?.vdId ?? null;
}

export function hasSelectedMediaForAsset(): boolean {
  return selection().some(isComparableNode);
}

/** The reference and the picture that is compared with it, when just these two are selected. */
export function selectedComparePair(): [reference: CanvasNode, generated: CanvasNode] | null {
  const [reference, generated, third] = selection();
  return reference && generated && !third && [reference, generated].every(isComparableNode)
    ? [reference, generated]
    : null;
}

export function swapCompareSelection(): void {
  const pair = selectedComparePair();
  if (!pair) {
    say('先选两张图片，再交换参考 / 生成顺序', true);
    return;
  }
  setSelection(pair.reverse(), true);
  say('已交换 1↔2 · 当前第 1 张为参考，第 2 张为生成');
}

/** The picture of a node, or of the only selected one; null when there is none or it cannot be read. */
export async function selectedMediaInfoFull(node = activeMediaNode()): Promise<MediaInfo | null> {
  const dataURL = await mediaOutputDataURL(node);
  return node && dataURL ? mediaInfoOf(node, dataURL) : null;
}

/** The same with what the canvas shows of the picture now, which may be small or empty. */
export function selectedMediaInfo(node = activeMediaNode()): MediaInfo | null {
  if (!node) return null;
  const preview = isImageNode(node) ? displayThumbDataURL(node) : cardPreviewDataURL(node);
  return preview || mediaNodeSource(node) ? mediaInfoOf(node, preview) : null;
}

export function mediaInfoOf(node: CanvasNode, dataURL: string): MediaInfo {
  return {
    id: node.vdId,
    dataURL,
    label: node.vdLabel || '图片',
    room: node.vdRoom || currentRoom(),
    ...mediaNodeSizeForOutput(node),
    upscale: isImageNode(node) ? clonePlain(node.vdUpscale) : null,
  };
}
