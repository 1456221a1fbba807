import type { ThumbTier } from '../../../contract/canvas-state';
import type { CanvasNode } from '../canvas-node';
import { picturesOf } from '../node-kinds';
import { showTexture } from './applying';
import { withCardPictures } from './card-pictures';
import { smallerCopy } from './planning';
import { pixelsOfQuality } from './qualities';
import { freeFrame } from './quiet';

/** For so many milliseconds, a node that has left the canvas can come back as sharp as it was. */
const PATIENCE = 20_000;

const KEPT: ThumbTier = 256;

/**
 * Nodes that have left the canvas can be held by dozens of undo steps, and the pictures of a few would be 25 MB for each.
 * After a while they show small copies. What comes back later is sharp again when the textures are planned.
 */
export function shrinkOffCanvas(nodes: readonly CanvasNode[]): void {
  setTimeout(async () => {
    for (const node of withCardPictures(nodes)) {
      const shown = picturesOf(node)?.element?.(node);
      // Nothing is left of a picture that was closed when its node was given up meanwhile.
      if (!shown?.width || node.getStage() || pixelsOfQuality(node.vdLodQuality) <= KEPT) continue;
      showTexture(node, smallerCopy(shown, KEPT), KEPT);
      await freeFrame();
    }
  }, PATIENCE);
}
