import { loadReduced } from '../media/decoding/aside';
import { isStoredPicture, type Picture, pictureAddress } from '../media/pictures';
import { getDisplayImage } from '../media/runtimes';
import { holdPicture, letGoOfPicture, releasePicture } from '../media/unused-pictures';
import { type CanvasNode, nodeKind, shownPicture } from '../node-kinds';
import { projectScope } from '../project-scope';
import { withoutDrawing } from '../scene/without-drawing';
import { fullSide, hasTexture, LARGEST, longestSide } from './qualities';

/**
 * Prepares one drawing of a node outside the canvas, with about `pixels` on the longer side of its picture. The answer
 * runs that drawing; what the canvas shows stays as it is.
 */
export async function prepareDrawing(node: CanvasNode, pixels: number): Promise<(draw: () => void) => void> {
  if (!hasTexture(node) || shownSide(node) >= pixels) return (draw) => draw();
  const kind = nodeKind(node.vdType);
  const picture = await readFor(shownPicture(node), pixels);
  // Others come first, and their pictures can take long.
  holdPicture(picture);
  return (draw) => {
    // The canvas has shown another one meanwhile, perhaps.
    const before = kind?.element?.(node);
    withoutDrawing(() => {
      kind?.showElement?.(node, picture);
      try {
        draw();
      } finally {
        if (before) kind?.showElement?.(node, before);
        releasePicture(picture);
        letGoOfPicture(picture);
      }
    });
  };
}

/** How sharp the canvas shows a node's picture; endlessly, where the original has no more to show. */
function shownSide(node: CanvasNode): number {
  const shown = nodeKind(node.vdType)?.element?.(node);
  if (!shown || shown._vdCanvasPlaceholder) return 0;
  const side = longestSide(shown);
  return side < fullSide(shown) ? side : Number.POSITIVE_INFINITY;
}

/** Only what is to be sharper than any thumbnail is made from the original, which is let go at once. */
async function readFor(source: string, pixels: number): Promise<Picture> {
  const project = projectScope()?.project;
  if (pixels <= LARGEST && isStoredPicture(source)) return getDisplayImage(source, pixels);
  const { picture } = await loadReduced(project ? pictureAddress(project.path, source) : source, pixels);
  return picture;
}
