import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../canvas/editing/history/creation';
import { select } from '../../canvas/editing/selection/selection';
import { addImage } from '../../canvas/kinds/image/add-image';
import { arriving } from '../../canvas/stage/arrivals';
import { originalOutputDataURL } from '../../canvas/stage/media/outputs';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { fastVisualNodeRect } from '../../canvas/stage/view/boxes';
import type { VariantNode } from './variant-node';

const GAP = 40;

/** The result on view becomes a final picture of its own, beside the card. */
export async function promoteCard(card: VariantNode): Promise<void> {
  const scope = requireProject();
  if (!scope || !card.vdResults[card.vdCur]) return;
  const capture = beginCreationCapture();
  const { x, y, width } = fastVisualNodeRect(card);
  const place = { x: Math.round(x + width + GAP), y: Math.round(y) };
  const picture = await originalOutputDataURL(card);
  if (!picture) {
    say('这张结果的图片无法读取', true);
    return;
  }
  const { vdStyleName, vdRoom, vdRecipe } = card;
  const fields = { ...place, label: `${vdStyleName} · 正稿`, room: vdRoom, star: true as const };
  const added = await arriving(
    scope,
    addImage(scope, picture, () => fields),
  );
  addToCapture(capture, { vdId: added.id });
  if (added.node) added.node.vdRecipe = vdRecipe;
  say('已设为正稿（右侧独立图）');
  commitCreationCapture(capture, '设为正稿');
  if (added.node) select(added.node);
}
