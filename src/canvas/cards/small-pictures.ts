import type { CanvasNode } from '../stage/canvas-node';
import type { Picture } from '../stage/media/pictures';
import { getDisplayImage } from '../stage/media/runtimes';
import { redrawNodes } from '../stage/scene/redrawing-nodes';

const EDGE = 96;

/** Those of each card by their source, as soon as they are there. */
const known = new WeakMap<CanvasNode, Map<string, Picture | null>>();

/** A small picture for the card's own drawing. One that is not there yet is read, and the card drawn anew with it. */
export function smallPicture(card: CanvasNode, src: string): Picture | null {
  const own = known.get(card) ?? new Map<string, Picture | null>();
  known.set(card, own);
  if (!own.has(src)) {
    own.set(src, null);
    getDisplayImage(src, EDGE).then(
      (picture) => {
        own.set(src, picture);
        if (card.getStage()) redrawNodes([card]);
      },
      // A picture that cannot be had is missing from the row, and the card says why when it is chosen.
      () => {},
    );
  }
  return own.get(src) ?? null;
}
