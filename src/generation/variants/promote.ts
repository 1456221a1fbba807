/*
 * Turns the result that a card shows into a starred image node to the right of that card.
 * promoteCard claims the card for the length of the work, and promote reads the original picture,
 * adds the image and commits one creation capture for it. The place is worked out before the first
 * wait, the label, room and recipe after it.
 */
import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../canvas/editing/history/creation';
import { select } from '../../canvas/editing/selection/selection';
import { addImage } from '../../canvas/kinds/image/add-image';
import { cardWidth } from '../../canvas/kinds/image/image-node';
import { arriving } from '../../canvas/stage/arrivals';
import { NODE_CARD_H } from '../../canvas/stage/constants';
import { originalOutputDataURL } from '../../canvas/stage/media/outputs';
import { beginNodeWork } from '../../canvas/stage/node-work/node-work';
import type { ProjectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import type { VariantNode } from './variant-node';

const GAP = 40;

const PROMOTING = { busy: '正在把这张结果存为正稿' };

/** The result on view becomes a final picture of its own, beside the card. */
export async function promoteCard(card: VariantNode): Promise<void> {
  if (!card.vdResults[card.vdCur]) return;
  // A second call while the first still runs gets an answer with `ending` and stops, so an extra
  // press makes no second picture.
  const work = beginNodeWork(card, PROMOTING);
  if ('ending' in work) return;
  // Ends the work on failure too, or the card would stay busy.
  await promote(work.scope, card).finally(work.end);
}

async function promote(scope: ProjectScope, card: VariantNode): Promise<void> {
  const capture = beginCreationCapture();
  const { x, y, width } = fastVisualNodeRect(card);
  // A card at x 0 that is 612 wide gives x 652.
  const place = { x: Math.round(x + width + GAP), y: Math.round(y) };
  const picture = await originalOutputDataURL(card);
  if (!picture) {
    say('这张结果的图片无法读取', true);
    return;
  }
  const { vdStyleName, vdRoom, vdRecipe } = card;
  const fields = { label: `${vdStyleName} · 正稿`, workedOn: card.vdId, room: vdRoom, star: true as const };
  const added = await arriving(
    scope,
    addImage(scope, picture, ({ w, h }) => {
      // Another result of the card can lie there already. Of a project that is not on the canvas, nobody knows.
      const box = { ...place, width: cardWidth(w, h), height: NODE_CARD_H };
      return { ...fields, ...(scope.isOpen() ? freePlaceAt(box) : place) };
    }),
  );
  // By id, because `node` can be missing here.
  addToCapture(capture, { vdId: added.id });
  if (added.node) added.node.vdRecipe = vdRecipe;
  say('已设为正稿（右侧独立图）');
  commitCreationCapture(capture, '设为正稿');
  if (added.node) select(added.node);
}
