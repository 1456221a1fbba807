import { addToCapture, beginCreationCapture } from '../../canvas/editing/history/creation';
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { groupOf } from '../../canvas/kinds/groups/group-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeById, nodeIndex } from '../../canvas/stage/node-list';
import { followNodeWork, workOn } from '../../canvas/stage/node-work/node-work';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { redrawAround } from '../../canvas/stage/scene/redrawing-nodes';
import { failureText } from '../../contract/plain';
import { lasting } from '../../shell/lasting-work';
import { moveAside, removeErrorCards } from '../failed/error-cards';
import { type ErrorNode, isErrorNode } from '../failed/error-node';
import { collectPictures, forgetOrder, isAwaited, ordersFor } from '../orders';
import { Undelivered } from '../undelivered';
import { commitRunStep } from '../undone/run-step';
import { setReplaced } from './asked-again';

/** Answers how to ask once more for the picture that a card stands for; null when it came on another road. */
type Road = (card: ErrorNode, source: CanvasNode) => (() => unknown) | null;

/** Those of the cards that are asked for together, and how. */
interface Together {
  cards: readonly ErrorNode[];
  run(): unknown;
}

/** How pictures are asked for again of a source that makes several at once; all cards are of it. */
type WideRoad = (cards: readonly ErrorNode[], source: CanvasNode) => Together | null;

const roads: WideRoad[] = [];

/** How pictures are asked for again together, whatever sources their cards are of. */
type RoadOfAll = (cards: readonly ErrorNode[]) => Together | null;

const roadsOfAll: RoadOfAll[] = [];

/** Whoever makes pictures of several sources together registers how those are made again that have failed. */
export function registerRetriesOfAll(road: RoadOfAll): void {
  roadsOfAll.push(road);
}

/** Whoever makes pictures registers how one that has failed is made again. The card goes when that begins. */
export function registerRetry(road: Road): void {
  registerRetries((cards, source) => {
    for (const card of cards) {
      const run = road(card, source);
      if (run) return { cards: [card], run };
    }
    return null;
  });
}

/** Whoever makes several pictures of one source registers how those are made again that have failed. */
export function registerRetries(road: WideRoad): void {
  roads.push(road);
}

export function retryErrorNode(card: ErrorNode): Promise<void> {
  return retryErrorNodes([card]);
}

/** Makes the pictures that these cards stand for. Those that have been made already are only brought. */
export async function retryErrorNodes(cards: readonly ErrorNode[]): Promise<void> {
  const scope = projectScope();
  if (!scope) return;
  const all = cards.filter(({ vdOrderId }) => !vdOrderId);
  // The user sees what their pictures are made from.
  for (const group of new Set(all.flatMap(({ vdSourceId }) => groupOf(vdSourceId) ?? []))) {
    await expandCollapsedCard(group);
  }
  const together = firstOf(roadsOfAll, (road) => road(all));
  const unmade = all.filter((card) => !together?.cards.includes(card));
  const sources = new Set(unmade.map(({ vdSourceId }) => vdSourceId));
  await Promise.all([
    bringAll(
      scope,
      cards.filter(({ vdOrderId }) => vdOrderId),
    ),
    together?.run(),
    ...[...sources].map((id) =>
      makeAgain(
        scope,
        id,
        unmade.filter(({ vdSourceId }) => vdSourceId === id),
      ),
    ),
  ]);
}

async function bringAll(scope: ProjectScope, cards: readonly ErrorNode[]): Promise<void> {
  for (const card of cards) {
    const reason = await lasting({ scope, running: 1 }, collect(scope, card));
    if (reason) giveUpOrder(card, reason);
  }
}

/** Cards that wait until their sources are free, by their ids. */
const queued = new Set<string>();

async function makeAgain(scope: ProjectScope, sourceId: string, cards: readonly ErrorNode[]): Promise<void> {
  if (!nodeById(sourceId)) {
    say('找不到这张失败卡的原图，无法重试', true);
    return;
  }
  const ids = cards.flatMap(({ vdId }) => (queued.has(vdId) ? [] : vdId));
  for (const id of ids) queued.add(id);
  try {
    let left = new Set(ids);
    while (left.size > 0) {
      await freed(sourceId, left.size);
      const source = scope.isOpen() && nodeById(sourceId);
      // They have been deleted meanwhile, or have given way to a new run.
      const present = [...left].map((id) => nodeById(id)).filter(isErrorNode);
      if (!source || present.length === 0) return;
      const together = firstOf(roads, (road) => road(present, source));
      if (!together) {
        say('请在来源节点上重新生成', true);
        return;
      }
      const taken = new Set(together.cards.map(({ vdId }) => vdId));
      left = new Set(present.flatMap(({ vdId }) => (taken.has(vdId) ? [] : vdId)));
      for (const id of taken) queued.delete(id);
      await together.run();
    }
  } finally {
    for (const id of ids) queued.delete(id);
  }
}

/** Ends once nothing goes on for a node. */
async function freed(id: string, count: number): Promise<void> {
  const isBusy = () => {
    const node = nodeById(id);
    return node !== undefined && workOn(node) !== undefined;
  };
  if (!isBusy()) return;
  say(`已排队：当前生成结束后，接着重试这 ${count} 张`);
  await new Promise<void>((resolve) => {
    const unfollow = followNodeWork(() => {
      if (isBusy()) return;
      unfollow();
      resolve();
    });
  });
}

function firstOf<Item, Found>(items: readonly Item[], find: (item: Item) => Found | null): Found | null {
  for (const item of items) {
    const found = find(item);
    if (found) return found;
  }
  return null;
}

export const GONE = '图片已经取不回来了';

/** The card has promised that nothing is charged: whoever wants the picture made again says so once more. */
export function giveUpOrder(card: ErrorNode, reason: string): void {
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
    if (!brought) {
      void forgetOrder(left.id);
      return GONE;
    }
    const { placed, failure } = brought;
    for (const { id, node } of placed) {
      if (node) addToCapture(capture, node);
      for (const earlier of left.order.again ?? []) setReplaced(earlier.id, id);
    }
    commitRunStep(capture, '取回生成结果');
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
