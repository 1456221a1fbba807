import { clonePlain } from '../../../contract/plain';
import { activeMediaNode } from '../../editing/selection/selected-media';
import type { CanvasNode } from '../../stage/canvas-node';
import { mediaNodeSizeForOutput, mediaOutputDataURL } from '../../stage/media/outputs';
import { cardPreviewDataURL, displayThumbDataURL } from '../../stage/media/previews';
import { mediaNodeSource } from '../../stage/media/sources';
import { currentRoom } from '../../stage/state-sections';
import { isImageNode, pictureName } from './image-node';
import type { UpscaleMetadata } from './upscale-metadata';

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

/** The picture of a node, or of the only selected one; null when there is none or it cannot be read. */
export async function selectedMediaInfoFull(node = activeMediaNode()): Promise<MediaInfo | null> {
  const dataURL = await mediaOutputDataURL(node);
  return node && dataURL ? mediaInfoOf(node, dataURL) : null;
}

/**
 * What is known of a node's picture, or of the only selected one, with what the canvas shows of it now, which may be small
 * or empty.
 */
export function selectedMediaInfo(node = activeMediaNode()): MediaInfo | null {
  if (!node) return null;
  const preview = isImageNode(node) ? displayThumbDataURL(node) : cardPreviewDataURL(node);
  return preview || mediaNodeSource(node) ? mediaInfoOf(node, preview) : null;
}

export function mediaInfoOf(node: CanvasNode, dataURL: string): MediaInfo {
  return {
    id: node.vdId,
    dataURL,
    label: pictureName(node) || '图片',
    room: node.vdRoom || currentRoom(),
    ...mediaNodeSizeForOutput(node),
    upscale: isImageNode(node) ? clonePlain(node.vdUpscale) : null,
  };
}
