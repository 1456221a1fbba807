import type { CanvasNode } from '../canvas-node';
import { holdPicture, letGoOfPicture, releasePicture } from '../media/unused-pictures';
import { picturesOf } from '../node-kinds';
import { withoutDrawing } from '../scene/without-drawing';
import { cardPictures, overhang } from './card-pictures';
import { fullSide, hasTexture, longestSide } from './qualities';
import { readWithPixels } from './reading';

/** Runs one drawing of a node, and what the canvas shows stays as it is. */
type Prepared = (draw: () => void) => void;

/**
 * Prepares one drawing of a node outside the canvas, with about `pixels` on its longer side for its picture and those on
 * its card. Of what cannot be read, the drawing has what the canvas shows; `unread` says how many these are.
 */
export async function prepareDrawing(node: CanvasNode, pixels: number): Promise<{ run: Prepared; unread: number }> {
  const side = Math.max(node.width(), node.height());
  const wanted = cardPictures(node).map((picture) => {
    const part = (overhang(picture) * Math.max(picture.width(), picture.height())) / Math.max(1, side);
    return preparePicture(picture, Math.ceil(pixels * part));
  });
  const settled = await Promise.allSettled([preparePicture(node, pixels), ...wanted]);
  const failures = settled.flatMap((one) => (one.status === 'rejected' ? [one.reason] : []));
  for (const failure of failures) console.warn('[drawing] a picture cannot be read', failure);
  const ready = settled.flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
  return {
    run: (draw) => ready.reduce<() => void>((drawAll, prepared) => () => prepared(drawAll), draw)(),
    unread: failures.length,
  };
}

async function preparePicture(node: CanvasNode, pixels: number): Promise<Prepared> {
  if (!hasTexture(node) || shownSide(node) >= pixels) return (draw) => draw();
  const pictures = picturesOf(node);
  const picture = await readWithPixels(node, pixels);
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
  const shown = picturesOf(node)?.element?.(node);
  if (!shown || shown._vdCanvasPlaceholder) return 0;
  const side = longestSide(shown);
  return side < fullSide(shown) ? side : Number.POSITIVE_INFINITY;
}
