/*
 * Brings pictures that were ordered before the page ended into their project once it is opened.
 * Orders whose node is already there are forgotten; each of the others goes through recover, which
 * ends in a picture or in an error that is shown. These recoveries are not awaited, so a slow one
 * does not hold up the rest.
 */
import { nodeIndex, nodes } from '../../canvas/engine/node-list';
import { type ProjectScope, projectScope } from '../../canvas/engine/project-scope';
import { say } from '../../canvas/engine/say';
import { EngineError } from '../../providers/engine-error';
import { guarded } from '../../shell/guarded';
import { lasting } from '../../shell/lasting-work';
import { placeErrorCard, removeErrorCards } from '../errors/error-cards';
import { isErrorNode } from '../errors/error-node';
import { startPendingVisual } from '../pending/pending-visuals';
import { collectPicture, forgetOrder, type Order, ordersFor } from './orders';

/** Whatever a page or an application that has ended had ordered comes into its project when that is opened. */
export function startRecovery(): void {
  addEventListener('project-ready', async () => {
    const scope = projectScope();
    if (!scope) return;
    for (const { id, order } of await ordersFor(scope)) {
      // It was saved, and nobody had the time to say so.
      if (nodeIndex.has(id)) forgetOrder(id);
      else void guarded(() => lasting({ scope, running: 1 }, recover(scope, id, order)));
    }
  });
}

async function recover(scope: ProjectScope, id: string, { image, card }: Order): Promise<void> {
  // A function rather than a value, because it is asked again after the wait, when the cards on
  // the canvas may have changed.
  const isToldOf = () => nodes.some(({ sceneNode }) => isErrorNode(sceneNode) && sceneNode.vdOrderId === id);
  const placement = { x: image.x ?? 0, y: image.y ?? 0 };
  const source = isToldOf() ? undefined : nodeIndex.get(image.source ?? '')?.sceneNode;
  const visual = source && startPendingVisual(source, 0, 1, true, { scope, ...card, placement });
  try {
    // The position is read when the callback is called, and overrides the stored x and y: the
    // picture lands where its placeholder is by then. Without a placeholder the stored place
    // counts.
    const added = await collectPicture(scope, id, () => ({ ...image, ...visual?.position() }));
    if (!added) throw new EngineError('broken', '应用在等待结果时关闭，没有收到图片', true);
    removeErrorCards(({ vdOrderId }) => vdOrderId === id);
    say(`已取回上次生成的「${image.label ?? '图片'}」`);
  } catch (failure) {
    // The placeholder shows the failure itself. Without one a card is placed, unless this order
    // already has one; otherwise each opening of the project would add another.
    if (visual) await visual.fail(failure);
    else if (!isToldOf()) await placeErrorCard(scope, { box: () => ({ ...placement, ...card }), failure });
  } finally {
    visual?.stop();
  }
}
