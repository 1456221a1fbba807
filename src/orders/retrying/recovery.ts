import { canvasNodes, nodeById, nodeIndex } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import { asRecord, isRecord } from '../../contract/plain';
import { EngineError } from '../../providers/engine-error';
import { guarded } from '../../shell/guarded';
import { lasting } from '../../shell/lasting-work';
import { moveAside, placeBeside, placeErrorCard, removeErrorCards, type Shot } from '../failed/error-cards';
import { type ErrorNode, isErrorNode } from '../failed/error-node';
import { addCost } from '../log/generation-log';
import type { Left } from '../order';
import { collectPictures, forgetOrder, isAwaited, ordersFor } from '../orders';
import { startPendingVisual } from '../pending/pending-visuals';

/** Whatever a page or an application that has ended had ordered comes into its project when that is opened. */
export function startRecovery(): void {
  addEventListener('project-ready', async () => {
    const scope = projectScope();
    if (!scope) return;
    for (const left of await ordersFor(scope)) {
      if (isAwaited(left.id)) continue;
      // It was saved, and nobody had the time to say so.
      if (!left.order.pictures && nodeIndex.has(left.id)) void forgetOrder(left.id);
      else void guarded(() => lasting({ scope, running: 1 }, recover(scope, left)));
    }
  });
}

/** Brings what was ordered earlier, or leaves a card that can be asked for it. */
async function recover(scope: ProjectScope, left: Left): Promise<void> {
  const { id, order } = left;
  const { image, card, recipe } = order;
  const teller = () => canvasNodes().find((node): node is ErrorNode => isErrorNode(node) && node.vdOrderId === id);
  const placement = teller()?.position() ?? freePlaceAt({ x: image.x ?? 0, y: image.y ?? 0, ...card });
  const source = teller() ? undefined : nodeById(image.source);
  const shot = shotOf(image.generationContext);
  const visual = source && startPendingVisual(source, 0, 1, true, { scope, ...card, placement, shot, recipe });
  let came = 0;
  try {
    const at = () => visual?.position() ?? teller()?.position() ?? placement;
    const brought = await collectPictures(scope, left, at);
    if (!brought) throw new EngineError('broken', '应用在等待结果时关闭，没有收到图片', true);
    came = brought.placed.length;
    if (came) {
      logMade(image.generationContext ?? recipe, came);
      say(`已取回上次生成的${came > 1 ? ` ${came} 张图片` : `「${image.label ?? '图片'}」`}`);
    }
    if (brought.failure) throw brought.failure;
    removeErrorCards(({ vdOrderId }) => vdOrderId === id);
  } catch (failure) {
    const told = teller();
    if (told && came) moveAside(told);
    if (told) return;
    if (visual && !came) return await visual.fail(failure);
    visual?.stop();
    const box = { ...placement, ...card };
    await placeErrorCard(scope, {
      box: () => (came ? placeBeside(scope, box) : box),
      failure,
      sourceId: source?.vdId,
      recipe,
      shot,
    });
  } finally {
    visual?.stop();
  }
}

/** The run that it belongs to has not come to its end. */
function logMade(recipe: unknown, count: number): void {
  const { engineId, model } = asRecord(recipe);
  if (typeof engineId === 'string') addCost(engineId, count, String(model ?? ''));
}

function shotOf(context: unknown): Shot | undefined {
  if (!isRecord(context)) return undefined;
  const { sourceNodeId, variantIndex } = context;
  return typeof sourceNodeId === 'string' ? { camera: sourceNodeId, variant: Number(variantIndex) || 0 } : undefined;
}
