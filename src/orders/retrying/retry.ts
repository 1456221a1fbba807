import { addToCapture, beginCreationCapture, commitCreationCapture } from '../../canvas/editing/history/creation';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById, nodeIndex } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { failureText } from '../../contract/plain';
import { lasting } from '../../shell/lasting-work';
import { moveAside, removeErrorCards } from '../failed/error-cards';
import type { ErrorNode } from '../failed/error-node';
import { collectPictures, isAwaited, ordersFor } from '../orders';
import { Undelivered } from '../undelivered';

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
    const reason = await lasting({ scope, running: 1 }, collect(scope, card));
    if (reason) giveUpOrder(card, reason);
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

const GONE = '图片已经取不回来了';

/** The card has promised that nothing is charged: whoever wants the picture made again says so once more. */
function giveUpOrder(card: ErrorNode, reason: string): void {
  redrawAround([card], () => {
    card.vdOrderId = '';
    card.vdError = `${reason}。\n再选「重试生成」会重新生成，并重新计费。`;
  });
  afterMutation();
  say(`${reason}，再选「重试生成」会重新生成，并重新计费`, true);
}

/** Brings what a card still stands for. Answers why that can no longer be had, and has to be made again. */
async function collect(scope: ProjectScope, card: ErrorNode): Promise<string> {
  const capture = beginCreationCapture();
  const left = (await ordersFor(scope)).find(({ id }) => id === card.vdOrderId);
  if (!left) return GONE;
  // It has come while the menu was open.
  if (!left.order.pictures && nodeIndex.has(left.id)) return '';
  if (isAwaited(left.id)) {
    say('这张图片正在送来，请稍候');
    return '';
  }
  try {
    const brought = await collectPictures(scope, left, () => card.position());
    if (!brought) return GONE;
    const { placed, failure } = brought;
    for (const { node } of placed) if (node) addToCapture(capture, node);
    commitCreationCapture(capture, '取回生成结果');
    const waits = failure instanceof Undelivered;
    if (failure && !waits && !placed.length) return failureText(failure);
    if (waits && placed.length) moveAside(card);
    if (waits) throw failure;
    removeErrorCards(({ vdOrderId }) => vdOrderId === left.id);
    say('已取回生成的图片');
  } catch (failure) {
    say(`图片还没有送到画布：${failureText(failure)}`, true);
  }
  return '';
}
