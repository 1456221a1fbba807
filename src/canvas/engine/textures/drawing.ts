import { letGoOfPicture } from '../media/closing';
import { isStoredPicture, type Picture, pictureAddress } from '../media/pictures';
import { loadReduced } from '../media/reduced';
import { getDisplayImage } from '../media/runtimes';
import { type CanvasNode, nodeKind, shownPicture } from '../node-kinds';
import { projectScope } from '../project-scope';
import { withoutDrawing } from './applying';
import { fullSide, hasTexture, LARGEST, longestSide } from './qualities';

/**
 * Prepares one drawing of a node outside the canvas, with about `pixels` on the longer side of its picture. The answer
 * runs that drawing; what the canvas shows stays as it is.
 */
export async function prepareDrawing(node: CanvasNode, pixels: number): Promise<(draw: () => void) => void> {
  const kind = nodeKind(node.vdType);
  const shown = kind?.element?.(node);
  if (
    !shown ||
    !hasTexture(node) ||
    (!shown._vdCanvasPlaceholder && longestSide(shown) >= Math.min(pixels, fullSide(shown)))
  ) {
    return (draw) => draw();
  }
  const picture = await readFor(shownPicture(node), pixels);
  return (draw) => {
    // The canvas has shown another one meanwhile, perhaps.
    const before = kind?.element?.(node);
    withoutDrawing(() => {
      kind?.showElement?.(node, picture);
      try {
        draw();
      } finally {
        if (before) kind?.showElement?.(node, before);
        letGoOfPicture(picture);
      }
    });
  };
}

/** Only what is to be sharper than any thumbnail is made from the original, which is let go at once. */
async function readFor(source: string, pixels: number): Promise<Picture> {
  const project = projectScope()?.project;
  if (pixels <= LARGEST && isStoredPicture(source)) return getDisplayImage(source, pixels);
  const { picture } = await loadReduced(project ? pictureAddress(project.path, source) : source, pixels);
  return picture;
}
