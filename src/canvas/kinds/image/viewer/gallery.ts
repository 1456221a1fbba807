import { THUMB_TIERS } from '../../../../contract/canvas-state';
import { absolute } from '../../../../shell/workers/job-worker';
import type { CanvasNode } from '../../../stage/canvas-node';
import { bakedSize } from '../../../stage/media/decoding/baking';
import {
  isStoredPicture,
  type MediaTransform,
  type Picture,
  pictureAddress,
  type Size,
  UPRIGHT,
} from '../../../stage/media/pictures';
import { heldDisplayImage, imageRuntimeForProject, indexedThumb } from '../../../stage/media/runtimes';
import { mediaNodeSource, mediaNodeTransform } from '../../../stage/media/sources';
import { nodeKind } from '../../../stage/node-kinds';
import { canvasNodes } from '../../../stage/node-list';
import { type ProjectScope, projectScope } from '../../../stage/project-scope';

/** One picture of the viewer, as it was when the viewer opened. */
export interface LightboxItem {
  key: string;
  nodeId: string;
  resultIndex: number | undefined;
  /** The name of a stored file, or an address. */
  src: string;
  label: string;
  detail: string;
  room: string;
  isFinal: boolean;
  /** How the canvas turns and mirrors it. */
  turned: MediaTransform;
  /** Before it is turned; undefined until the original has been read, where the canvas does not know it. */
  size: Size | undefined;
}

/** All pictures of the canvas, from top to bottom and from left to right. */
export function buildGallery(): LightboxItem[] {
  return canvasNodes()
    .sort((one, other) => one.y() - other.y() || one.x() - other.x())
    .flatMap((node) => galleryItemsOf(node).toSorted((one, other) => (one.resultIndex ?? 0) - (other.resultIndex ?? 0)))
    .filter(({ src }) => src);
}

/** The pictures of one node, the one that it shows first of all. */
export function galleryItemsOf(node: CanvasNode): LightboxItem[] {
  const pictures = nodeKind(node.vdType)?.pictures;
  const shown = mediaNodeSource(node);
  return (pictures?.viewed?.(node) ?? []).map(
    ({ label, detail = '', resultIndex, room = node.vdRoom ?? '', isFinal = !!node.vdStar }) => {
      const src = mediaNodeSource(node, resultIndex);
      return {
        key: [node.vdType, node.vdId, resultIndex].filter((part) => part !== undefined).join(':'),
        nodeId: node.vdId,
        resultIndex,
        src,
        label,
        detail,
        room,
        isFinal,
        turned: mediaNodeTransform(node, resultIndex),
        // Of several results, the node knows only the one that it shows.
        size: src === shown ? pictures?.fullSize?.(node) : undefined,
      };
    },
  );
}

/** A picture that belongs to no node. */
export interface LoosePicture {
  /** The name of a file of the open project, or an address, also one below the page's own. */
  src: string;
  title: string;
  /** What there is to say of it beside its size. */
  detail?: string;
}

/** An entry for a picture that belongs to no node. One can be there several times: `place` tells them apart. */
export function looseItem({ src, title, detail = '' }: LoosePicture, place = 0): LightboxItem {
  return {
    key: `loose:${place}`,
    nodeId: '',
    resultIndex: undefined,
    // No file's name has a slash.
    src: src.includes('/') ? absolute(src) : src,
    label: title,
    detail,
    room: '',
    isFinal: false,
    turned: UPRIGHT,
    size: undefined,
  };
}

/** How large the picture is as it is seen: "4000×3000". Empty while nobody knows. */
export function sizeText({ size, turned }: LightboxItem): string {
  if (!size) return '';
  const { width, height } = bakedSize(size, { ...turned, maxEdge: 0 });
  return `${width}×${height}`;
}

/** Turns and mirrors a picture that begins in the middle of its place, as a CSS transform. */
export function turnedStyle({ rotation, flipX, flipY }: MediaTransform): string {
  return `translate(-50%, -50%) rotate(${rotation}deg) scale(${flipX ? -1 : 1}, ${flipY ? -1 : 1})`;
}

/** Where the page finds the picture itself. */
export function originalAddress({ src }: LightboxItem): string {
  return pictureAddress(projectScope()?.project.path ?? '', src);
}

/** Where it finds a small one; undefined while there is none. */
export function thumbAddress({ src }: LightboxItem, tier: 256 | 1024): string | undefined {
  return isStoredPicture(src) ? indexedThumb(src, tier)?.url : src;
}

/** The largest small one that is in memory now, for the very first moment. */
export function heldPicture({ src }: LightboxItem): Picture | undefined {
  for (const tier of THUMB_TIERS.toReversed()) {
    const held = heldDisplayImage(src, tier);
    if (held) return held;
  }
  return undefined;
}

/** Has the missing small ones made, one after the other, and says so after each. */
export async function makeMissingThumbs(
  scope: ProjectScope,
  gallery: readonly LightboxItem[],
  ready: () => void,
  isWanted: () => boolean,
): Promise<void> {
  for (const item of gallery) {
    if (thumbAddress(item, 256)) continue;
    if (!isWanted()) return;
    const isMade = await imageRuntimeForProject(scope.project.path)
      ?.warmThumb(item.src)
      .catch(() => false);
    if (isMade) ready();
  }
}
