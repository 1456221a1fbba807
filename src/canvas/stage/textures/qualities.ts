import Konva from 'konva';
import { THUMB_TIERS, type ThumbTier } from '../../../contract/canvas-state';
import type { CanvasNode, LodQuality } from '../canvas-node';
import { type Picture, pictureSize } from '../media/pictures';
import { picturesOf } from '../node-kinds';

export const SMALLEST_THUMB: ThumbTier = 32;
export const LARGEST_THUMB: ThumbTier = 1024;

/** Up to so many pixels on the screen a thumbnail looks sharp. A small picture may be enlarged more than one looked into. */
const SHARP_UP_TO: Record<ThumbTier, number> = { 32: 40, 256: 320, 512: 580, 768: 825, 1024: Number.POSITIVE_INFINITY };

/** The thumbnail that looks sharp on so many pixels of the screen. All that is larger makes do with the largest. */
export function tierFor(screenPixels: number): ThumbTier {
  return THUMB_TIERS.find((tier) => SHARP_UP_TO[tier] >= screenPixels) ?? LARGEST_THUMB;
}

/** Whether there is a thumbnail for the quality, and no original is needed. */
export function isThumb(quality: LodQuality): quality is ThumbTier {
  return quality !== 'full' && quality <= LARGEST_THUMB;
}

/** The longer side of a quality in pixels. */
export function pixelsOfQuality(quality: CanvasNode['vdLodQuality']): number {
  if (quality === 'placeholder') return 0;
  return typeof quality === 'number' ? quality : Number.POSITIVE_INFINITY;
}

/** Whether the node's picture can be shown in other qualities at all. */
export function hasTexture(node: CanvasNode): boolean {
  const pictures = picturesOf(node);
  return !!pictures?.showElement && !!pictures.picture(node);
}

/** Whether the node knows how large its picture is. */
export function isSized(node: CanvasNode): boolean {
  const pictures = picturesOf(node);
  return !pictures?.fullSize || !!pictures.fullSize(node);
}

/**
 * Whether the node learns with a picture of this quality how large the original is. A bare picture gets its shape from the
 * first one. A card has its own, and asks when it is looked at closely: thousands of them would wait for their disk.
 */
export function learnsSize(node: CanvasNode, quality: LodQuality): boolean {
  return !isSized(node) && (node instanceof Konva.Image || pixelsOfQuality(quality) >= LARGEST_THUMB);
}

export function longestSide(picture: Picture): number {
  const { width, height } = pictureSize(picture);
  return Math.max(width, height);
}

/** The longer side of the original that a picture was made from. */
export function fullSide({ _vdNaturalWidth: width = 0, _vdNaturalHeight: height = 0 }: Picture): number {
  return Math.max(width, height) || Number.POSITIVE_INFINITY;
}
