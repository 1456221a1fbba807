import { followClear } from '../../../stage/clearing';
import type { CanvasNode } from '../../../stage/node-kinds';
import { projectScope } from '../../../stage/project-scope';
import { say } from '../../../stage/say';
import { buildGallery, galleryItemsOf, makeMissingThumbs } from './gallery';
import { openViewer, type Viewer } from './viewer';

let viewer: Viewer | null = null;

// The pictures of another project are not in it.
followClear(closeLightbox);

/** Shows a node's picture large, or another one of its results, with all pictures of the canvas to leaf through. */
export function openLightbox(node: CanvasNode, resultIndex?: number): void {
  const scope = projectScope();
  // Of a double click, the first click may have opened it already.
  if (viewer || !scope) return;
  const own = galleryItemsOf(node);
  const first = own.find((item) => item.resultIndex === resultIndex) ?? own[0];
  if (!first?.src) {
    say('这张图片没有可读取的原图', true);
    return;
  }
  const gallery = buildGallery();
  const opened = openViewer(gallery, first, () => {
    viewer = null;
  });
  viewer = opened;
  void makeMissingThumbs(scope, gallery, opened.draw, () => viewer === opened);
}

export function closeLightbox(): void {
  viewer?.close();
}
