import { afterMutation } from '../../canvas/engine/after-mutation';
import { placeholderPicture } from '../../canvas/engine/media/pictures';
import { redrawNodes } from '../../canvas/engine/scene/redrawing-nodes';
import { showPictureOn } from '../../canvas/nodes/cards/cover-picture';
import { smallPicture } from '../../canvas/nodes/cards/small-pictures';
import type { VariantNode } from './variant-node';

/** Puts another one of a card's results on view. It is saved, and no undo step. */
export function showResult(card: VariantNode, place: number): void {
  if (card.vdCur === place || !card.vdResults[place]) return;
  card.vdCur = place;
  // What the row shows already stands in until the sharp one comes.
  showPictureOn(card, smallPicture(card, card.vdResults[place]) ?? placeholderPicture());
  card.vdLodQuality = 'placeholder';
  redrawNodes([card]);
  afterMutation();
}
