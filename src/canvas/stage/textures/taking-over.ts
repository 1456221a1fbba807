import type { CanvasNode } from '../canvas-node';
import { mediaNodeSource } from '../media/sources';
import { picturesOf } from '../node-kinds';
import { canvasNodes } from '../node-list';
import { showTexture } from './applying';
import { withCardPictures } from './card-pictures';
import { pixelsOfQuality } from './qualities';

/**
 * Nodes that show nothing yet show at once what earlier ones showed of the same picture, also when those are no longer
 * on the canvas. Without this, a canvas that is built anew, or a copy, would be grey until its pictures come again.
 */
export function takeTextures(earlier: readonly CanvasNode[], newer: readonly CanvasNode[] = canvasNodes()): void {
  const sharpest = new Map<string, CanvasNode>();
  for (const node of withCardPictures(earlier)) {
    const source = mediaNodeSource(node);
    const other = sharpest.get(source)?.vdLodQuality ?? 'placeholder';
    if (pixelsOfQuality(node.vdLodQuality) > pixelsOfQuality(other)) sharpest.set(source, node);
  }
  for (const node of withCardPictures(newer)) {
    const before = node.vdLodQuality === 'placeholder' && sharpest.get(mediaNodeSource(node));
    const picture = before && picturesOf(before)?.element?.(before);
    if (picture) showTexture(node, picture, before.vdLodQuality);
  }
}
