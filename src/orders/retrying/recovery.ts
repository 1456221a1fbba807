import { groupsOnCanvas, isOnCanvas } from '../../canvas/kinds/groups/group-node';
import { followMutations, refreshCanvas } from '../../canvas/stage/after-mutation';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import type { NodeRecord } from '../../contract/canvas-state';
import { asRecord, asText, failureText, isRecord } from '../../contract/plain';
import type { DeliveryId } from '../../contract/services';
import { request } from '../../desktop/seam';
import { EngineError } from '../../providers/engine-error';
import { guarded } from '../../shell/guarded';
import { beginWork, lasting } from '../../shell/lasting-work';
import { account } from '../../shell/session';
import {
  moveAside,
  placeBeside,
  placeErrorCard,
  putErrorCard,
  removeErrorCards,
  type Shot,
} from '../failed/error-cards';
import { type ErrorNode, isErrorNode } from '../failed/error-node';
import { explainShortly } from '../failed/explanation';
import { addCost } from '../log/generation-log';
import type { Left } from '../order-record';
import { collectPictures, endOrder, followUnattended, forgetOrder, hasWaiting, isAwaited, ordersFor } from '../orders';
import { startPendingVisual } from '../pending/pending-visuals';
import { mayBePaid, Undelivered } from '../undelivered';
import { beginTries, isAnswered } from './asked-again';
import { GONE, giveUpOrder } from './retry';

/** Whatever a page or an application that has ended had ordered comes into its project when that is opened. */
export function startRecovery(): void {
  followUnattended(({ scope, left, coming }) => {
    if (coming) void guarded(() => lasting({ scope: ownerOf(scope), running: 1 }, recover(scope, left, coming)));
    else keepTrying(scope, left);
  });
  addEventListener('project-ready', async () => {
    const scope = projectScope();
    if (!scope) return;
    const all = await ordersFor(scope);
    const given = all.flatMap(({ order }) => (order.isUnsent ? [] : (order.again ?? [])));
    for (const left of all) {
      const { id, order } = left;
      if (isAwaited(id)) continue;
      // It was saved, and nobody had the time to say so.
      if (!order.pictures && isOnCanvas(id)) void forgetOrder(id);
      else if (order.isUnsent && order.again) void guarded(() => leaveCards(scope, left, given));
      else void guarded(() => lasting({ scope: ownerOf(scope), running: 1 }, recover(scope, left)));
    }
    known = scope;
    removeAnswered();
  });
  followMutations('list', removeAnswered);
}

/** The project whose orders this page knows. */
let known: ProjectScope | null = null;

/** Pictures have come while their card was merged, or not there: it comes back with the group, or an undo, and goes. */
function removeAnswered(): void {
  const hasCome = (id: string) => !!id && !!known?.isOpen() && isOnCanvas(id) && !hasWaiting(id) && !isAwaited(id);
  removeErrorCards(({ vdId, vdOrderId }) => isAnswered(vdId) || hasCome(vdOrderId));
}

/**
 * After so many milliseconds, a picture is asked for again that could not come; each further time, so many times later. A
 * service may have lost it, and a disk be full for days.
 */
const PAUSE = { first: 15_000, growth: 1.5, most: 10 * 60_000 };

/** What is asked for again and again, and how it is at once. */
const tried = new Map<DeliveryId, () => Promise<void>>();

/** How long whoever needs these pictures waits for them. */
const PATIENCE = 10_000;

/** Asks at once for pictures that are paid for and wait. Ends when it is known what comes of that, or after a while. */
export async function bringWaiting(ids: readonly DeliveryId[]): Promise<void> {
  const coming = Promise.allSettled(ids.map((id) => tried.get(id)?.()));
  await Promise.race([coming, new Promise((resolve) => setTimeout(resolve, PATIENCE))]);
}

/**
 * Pictures that are paid for come as soon as their service hands them out, and their project has room. Until a disk has
 * them, they are unsaved work.
 */
function keepTrying(scope: ProjectScope, left: Left): void {
  const { id } = left;
  if (tried.has(id)) return;
  const ask = async () => {
    if (scope.isOpen() && !isAwaited(id) && hasWaiting(id)) await recover(scope, left);
  };
  tried.set(id, ask);
  // Whoever has deleted its card does not want the picture.
  const isWanted = () => hasWaiting(id) && (!scope.isOpen() || isTold(id));
  const isSafe = async () => {
    if (isWanted()) await ask();
    return !isWanted() || isKept(id);
  };
  let end = () => {};
  const show = (unsaved: boolean) => {
    end();
    end = unsaved ? beginWork({ scope: ownerOf(scope), unsaved, save }) : () => {};
  };
  const save = async () => {
    const isDone = await isSafe().catch(() => false);
    show(!isDone);
    return isDone;
  };
  show(true);
  void isKept(id).then((kept) => show(!kept));
  const tryLater = (pause: number) =>
    setTimeout(async () => {
      await save();
      if (hasWaiting(id)) tryLater(Math.min(pause * PAUSE.growth, PAUSE.most));
      else tried.delete(id);
    }, pause);
  tryLater(PAUSE.first);
}

/** Whose work that is for which nobody waits: it keeps the application from ending, and nobody from another project. */
function ownerOf({ project }: ProjectScope): Pick<ProjectScope, 'project'> {
  return { project };
}

/** The card that tells of an order. */
function cardOf(id: DeliveryId): ErrorNode | undefined {
  return canvasNodes().find((node): node is ErrorNode => isErrorNode(node) && node.vdOrderId === id);
}

/** Whether a card tells of an order, also one that is merged into another. */
function isTold(id: DeliveryId): boolean {
  const isTelling = ({ type, order }: NodeRecord) => type === 'error' && order === id;
  return !!cardOf(id) || groupsOnCanvas().some(({ vdCollapsedTemplate: { nodes } }) => nodes.some(isTelling));
}

/** Whether the answer outlives the application. */
async function isKept(wanted: DeliveryId): Promise<boolean> {
  const deliveries = await request('delivery:list').catch(() => []);
  return deliveries.some(({ id, isKept, isAtService }) => id === wanted && (isKept || isAtService));
}

/** Nothing was ordered: the cards are as they were, but for those whose pictures other orders have been `given` for. */
async function leaveCards(scope: ProjectScope, left: Left, given: readonly NodeRecord[]): Promise<void> {
  const cards = left.order.again?.filter(({ id }) => !given.some((other) => other.id === id)) ?? [];
  for (const card of cards) await putErrorCard(scope, () => card);
  if (cards.length) endOrder(scope, left);
  else void forgetOrder(left.id);
}

/**
 * Brings what was ordered earlier, or leaves a card that can be asked for it. `coming` ends when the answer is there, for
 * which the user no longer waits.
 */
async function recover(scope: ProjectScope, left: Left, coming?: Promise<unknown>): Promise<void> {
  const { id, order } = left;
  const { image, card, recipe } = order;
  // Whoever has cancelled the order is done with them. Before the canvas was saved without them, the application can have ended.
  const tries = beginTries(scope, order.again ?? []);
  /** What is there now instead of the cards. */
  let instead = id;
  const user = account()?.id;
  const teller = () => cardOf(id);
  const wasTold = isTold(id);
  const placement = teller()?.position() ?? freePlaceAt({ x: image.x ?? 0, y: image.y ?? 0, ...card });
  const source = teller() ? undefined : nodeById(image.source || generatorOf(image.generationContext));
  const shot = shotOf(image.generationContext);
  const visual =
    source &&
    startPendingVisual(source, 0, 1, true, {
      scope,
      verb: coming && '已下单，仍会送来',
      ...card,
      placement,
      shot,
      recipe,
    });
  let [came, isGone] = [0, false];
  try {
    const at = () => visual?.position() ?? teller()?.position() ?? placement;
    const brought = await collectPictures(scope, left, at, coming);
    isGone = !brought;
    if (!brought) throw lost(order);
    came = brought.placed.length;
    if (came) {
      if (!order.cost) logMade(image.generationContext ?? recipe, came);
      const where = scope.isOpen() ? '' : `「${scope.project.name}」`;
      const what = came > 1 ? ` ${came} 张图片` : `「${image.label ?? '图片'}」`;
      // The names in a project are nothing for whoever signs in next.
      if (account()?.id === user) say(`${where}已取回${coming ? '取消前下单' : '上次生成'}的${what}`);
    }
    if (brought.failure) throw brought.failure;
    removeErrorCards(({ vdOrderId }) => vdOrderId === id);
  } catch (failure) {
    const isMade = tries.size > 0 && [...tries.values()].every((each) => each.isReplaced());
    // Nobody has to know why something has not come that nobody wants, and that costs nothing.
    if (coming && (!mayBePaid(failure) || (isMade && !(failure instanceof Undelivered)))) {
      if (mayBePaid(failure)) say(`取消前下单的图片没有送来：${explainShortly(failure)}`, true);
      visual?.cancel();
      instead = '';
      if (scope.isOpen()) await scope.loaded;
      for (const each of tries.values()) await each.end();
      // It is missing from now on, wherever that is counted.
      if (scope.isOpen()) refreshCanvas();
      return;
    }
    const told = teller();
    if (told && came) moveAside(told);
    if (told && !came && !(failure instanceof Undelivered)) giveUpOrder(told, isGone ? GONE : failureText(failure));
    // The card of a project that has been left is in its files.
    if (told || (scope.isOpen() ? isTold(id) : wasTold)) return;
    if (visual && !came) {
      instead = await visual.fail(failure);
      return;
    }
    visual?.stop();
    const box = { ...placement, ...card };
    instead = await placeErrorCard(scope, {
      box: () => (came ? placeBeside(scope, box) : box),
      failure,
      sourceId: source?.vdId,
      recipe,
      shot,
    });
  } finally {
    visual?.stop();
    for (const each of tries.values()) {
      if (instead) each.replace(instead);
      await each.end();
    }
    if (isGone) endOrder(scope, left);
  }
}

/** The run that it belongs to has not come to its end. */
function logMade(recipe: unknown, count: number): void {
  const { engineId, model } = asRecord(recipe);
  if (typeof engineId === 'string') addCost(engineId, count, String(model ?? ''));
}

function lost({ isUnsent }: Left['order']): EngineError {
  return isUnsent
    ? new EngineError('service', '应用关闭时还没有下单，没有计费。\n右键选「重试生成」可以重新生成。')
    : new EngineError('broken', '应用在等待结果时关闭，没有收到图片', true);
}

function generatorOf(context: unknown): string {
  return asText(asRecord(context).generatorId);
}

function shotOf(context: unknown): Shot | undefined {
  if (!isRecord(context)) return undefined;
  const { sourceNodeId, variantIndex, generationRunId } = context;
  return { camera: asText(sourceNodeId), variant: Number(variantIndex) || 0, runId: asText(generationRunId) };
}
