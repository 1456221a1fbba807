import type { CanvasNode } from '../../../stage/canvas-node';
import { followClear } from '../../../stage/clearing';
import { projectScope } from '../../../stage/project-scope';
import { say } from '../../../stage/say';
import {
  buildGallery,
  galleryItemsOf,
  type LightboxItem,
  type LoosePicture,
  looseItem,
  makeMissingThumbs,
} from './gallery';
import { openViewer, type Viewer } from './viewer';

let viewer: Viewer | null = null;

// The pictures of another project are not in it.
followClear(closeLightbox);

/** Shows a node's picture large, or another one of its results, with all pictures of the canvas to leaf through. */
export function openLightbox(node: CanvasNode, resultIndex?: number): void {
  // Of a double click, the first click may have opened it already.
  if (viewer || !projectScope()) return;
  const own = galleryItemsOf(node);
  const first = own.find((item) => item.resultIndex === resultIndex) ?? own[0];
  if (!first?.src) {
    say('这张图片没有可读取的原图', true);
    return;
  }
  open(buildGallery(), first);
}

/** Shows pictures large that belong to no node; `place` says which of them is seen first. */
export function openPictures(pictures: readonly LoosePicture[], place = 0): void {
  const gallery = pictures.map(looseItem);
  const first = gallery[place];
  if (!viewer && first) open(gallery, first);
}

function open(gallery: readonly LightboxItem[], first: LightboxItem): void {
  const scope = projectScope();
  const opened = openViewer(gallery, first, () => {
    viewer = null;
  });
  viewer = opened;
  if (scope) void makeMissingThumbs(scope, gallery, opened.draw, () => viewer === opened);
}

export function closeLightbox(): void {
  viewer?.close();
}
