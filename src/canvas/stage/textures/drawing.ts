import { mediaNodeSource } from '../media/sources';
import { holdPicture, letGoOfPicture, releasePicture } from '../media/unused-pictures';
import { type CanvasNode, nodeKind } from '../node-kinds';
import { withoutDrawing } from '../scene/without-drawing';
import { fullSide, hasTexture, longestSide } from './qualities';
import { readReduced } from './reading';

/**
 * Prepares one drawing of a node outside the canvas, with about `pixels` on the longer side of its picture. The answer
 * runs that drawing; what the canvas shows stays as it is.
 */
export async function prepareDrawing(node: CanvasNode, pixels: number): Promise<(draw: () => void) => void> {
  if (!hasTexture(node) || shownSide(node) >= pixels) return (draw) => draw();
  const pictures = nodeKind(node.vdType)?.pictures;
  const picture = await readReduced(mediaNodeSource(node), pixels);
  // Others come first, and their pictures can take long.
  holdPicture(picture);
  return (draw) => {
    // The canvas has shown another one meanwhile, perhaps.
    const before = pictures?.element?.(node);
    withoutDrawing(() => {
      pictures?.showElement?.(node, picture);
      try {
        draw();
      } finally {
        if (before) pictures?.showElement?.(node, before);
        releasePicture(picture);
        letGoOfPicture(picture);
      }
    });
  };
}

/** How sharp the canvas shows a node's picture; endlessly, where the original has no more to show. */
function shownSide(node: CanvasNode): number {
  const shown = nodeKind(node.vdType)?.pictures?.element?.(node);
  if (!shown || shown._vdCanvasPlaceholder) return 0;
  const side = longestSide(shown);
  return side < fullSide(shown) ? side : Number.POSITIVE_INFINITY;
}
