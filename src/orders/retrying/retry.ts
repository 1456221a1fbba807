import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../canvas/editing/history/creation';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById, nodeIndex } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { failureText } from '../../contract/plain';
import { lasting } from '../../shell/lasting-work';
import { removeErrorCards } from '../failed/error-cards';
import type { ErrorNode } from '../failed/error-node';
import { collectPicture, isAwaited, leftTwins, ordersFor } from '../orders';
import { recover } from './recovery';

/** Answers how to ask once more for the picture that a card stands for; null when it came on another road. */
type Road = (card: ErrorNode, source: CanvasNode) => (() => unknown) | null;

const roads: Road[] = [];

/** Whoever makes pictures registers how one that has failed is made again. The card goes when that begins. */
export function registerRetry(road: Road): void {
  roads.push(road);
}

/** Makes the picture that a card stands for. One that has been made already is only brought. */
export async function retryErrorNode(card: ErrorNode): Promise<void> {
  const scope = projectScope();
  if (!scope) return;
  if (card.vdOrderId) {
    if (!(await lasting({ scope, running: 1 }, isCollected(scope, card)))) giveUpOrder(card);
    return;
  }
  const source = nodeById(card.vdSourceId);
  if (!source) {
    say('找不到这张失败卡的原图，无法重试', true);
    return;
  }
  for (const road of roads) {
    const again = road(card, source);
    if (!again) continue;
    await again();
    return;
  }
  say('请在来源节点上重新生成', true);
}

/** The card has promised that nothing is charged: whoever wants the picture made again says so once more. */
function giveUpOrder(card: ErrorNode): void {
  redrawAround([card], () => {
    card.vdOrderId = '';
    card.vdError = '图片已经取不回来了。\n再选「重试生成」会重新生成，并重新计费。';
  });
  afterMutation();
  say('图片已经取不回来了，再选「重试生成」会重新生成，并重新计费', true);
}

/** False when the picture can no longer be had: it has to be made again. */
async function isCollected(scope: ProjectScope, card: ErrorNode): Promise<boolean> {
  const capture = beginCreationCapture();
  const left = (await ordersFor(scope)).find(({ id }) => id === card.vdOrderId);
  if (!left) return false;
  // It has come while the menu was open.
  if (nodeIndex.has(left.id)) return true;
  if (isAwaited(left.id)) {
    say('这张图片正在送来，请稍候');
    return true;
  }
  const place = () => ({ x: Math.round(card.x()), y: Math.round(card.y()) });
  try {
    const twins = await leftTwins(left);
    const added = await collectPicture(scope, left, () => ({ ...left.order.image, ...place() }));
    if (!added) return false;
    removeErrorCards(({ vdOrderId }) => vdOrderId === left.id);
    if (added.node) addToCapture(capture, added.node);
    commitCreationCapture(capture, '取回生成结果');
    say('已取回生成的图片');
    await Promise.all(twins.map((twin) => recover(scope, twin)));
  } catch (failure) {
    say(`图片还没有送到画布：${failureText(failure)}`, true);
  }
  return true;
}
