import { smallPicture } from '../../canvas/cards/small-pictures';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { redrawNodes } from '../../canvas/stage/scene/redrawing-nodes';
import { showTexture } from '../../canvas/stage/textures/applying';
import type { VariantNode } from './variant-node';

/** Puts another one of a card's results on view. It is saved, and no undo step. */
export function showResult(card: VariantNode, place: number): void {
  if (card.vdCur === place || !card.vdResults[place]) return;
  card.vdCur = place;
  // What the row shows already stands in until the sharp one comes.
  showTexture(card, smallPicture(card, card.vdResults[place]) ?? placeholderPicture(), 'placeholder');
  redrawNodes([card]);
  afterMutation();
}
