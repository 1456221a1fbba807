import { canvasNodes, nodeById, nodeIndex } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import { asRecord, isRecord } from '../../contract/plain';
import { EngineError } from '../../providers/engine-error';
import { guarded } from '../../shell/guarded';
import { lasting } from '../../shell/lasting-work';
import { placeErrorCard, removeErrorCards, type Shot } from '../failed/error-cards';
import { isErrorNode } from '../failed/error-node';
import { addCost } from '../log/generation-log';
import { collectPicture, forgetOrder, isAwaited, type Left, leftTwins, ordersFor } from '../orders';
import { startPendingVisual } from '../pending/pending-visuals';

/** Whatever a page or an application that has ended had ordered comes into its project when that is opened. */
export function startRecovery(): void {
  addEventListener('project-ready', async () => {
    const scope = projectScope();
    if (!scope) return;
    for (const left of await ordersFor(scope)) {
      if (isAwaited(left.id)) continue;
      // It was saved, and nobody had the time to say so.
      if (nodeIndex.has(left.id)) forgetOrder(left.id);
      else void guarded(() => lasting({ scope, running: 1 }, recover(scope, left)));
    }
  });
}

/** Brings what was ordered earlier, or leaves a card that can be asked for it. */
export async function recover(scope: ProjectScope, left: Left): Promise<void> {
  const { id, order } = left;
  const { image, card, variant } = order;
  const recipe = variant?.recipe;
  const teller = () => canvasNodes().find((node) => isErrorNode(node) && node.vdOrderId === id);
  const placement = teller()?.position() ?? freePlaceAt({ x: image.x ?? 0, y: image.y ?? 0, ...card });
  const source = teller() ? undefined : nodeById(image.source);
  const shot = shotOf(image.generationContext);
  const visual = source && startPendingVisual(source, 0, 1, true, { scope, ...card, placement, shot, recipe });
  let twins: Array<Promise<void>> = [];
  try {
    twins = (await leftTwins(left)).map((twin) => recover(scope, twin));
    const place = () => visual?.position() ?? teller()?.position() ?? placement;
    const added = await collectPicture(scope, left, () => ({ ...image, ...place() }));
    if (!added) throw new EngineError('broken', '应用在等待结果时关闭，没有收到图片', true);
    removeErrorCards(({ vdOrderId }) => vdOrderId === id);
    logMade(image.generationContext ?? recipe);
    say(`已取回上次生成的「${image.label ?? '图片'}」`);
  } catch (failure) {
    if (visual) await visual.fail(failure);
    else if (!teller()) await placeErrorCard(scope, { box: () => ({ ...placement, ...card }), failure });
  } finally {
    visual?.stop();
    await Promise.all(twins);
  }
}

/** The run that it belongs to has not come to its end. */
function logMade(context: unknown): void {
  const { engineId, model } = asRecord(context);
  if (typeof engineId === 'string') addCost(engineId, 1, String(model ?? ''));
}

function shotOf(context: unknown): Shot | undefined {
  if (!isRecord(context)) return undefined;
  const { sourceNodeId, variantIndex } = context;
  return typeof sourceNodeId === 'string' ? { camera: sourceNodeId, variant: Number(variantIndex) || 0 } : undefined;
}
