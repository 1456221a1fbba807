import { addToCapture, type CreationCapture } from '../../canvas/editing/history/creation';
import { isOnCanvas } from '../../canvas/kinds/groups/group-node';
import type { ImageFields } from '../../canvas/kinds/image/add-image';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { Size } from '../../canvas/stage/media/pictures';
import type { OngoingWork } from '../../canvas/stage/node-work/node-work';
import { say } from '../../canvas/stage/say';
import { freePlaceAt } from '../../canvas/stage/view/free-place';
import type { Point } from '../../canvas/stage/view/view';
import { failureText, isRecord } from '../../contract/plain';
import type { DeliveryId } from '../../contract/services';
import { StillComing } from '../../providers/requests/cancelling';
import { generate } from '../../providers/requests/generate';
import type { GenerateOptions } from '../../providers/requests/generate-options';
import type { PaidWaiting } from '../../providers/requests/picture-in-reply';
import { logBoot } from '../../shell/boot-log';
import { askInTurn } from '../engine-queue';
import { placeBeside, placeErrorCard, type Shot } from '../failed/error-cards';
import type { ErrorNode } from '../failed/error-node';
import { explainShortly } from '../failed/explanation';
import type { Ordered, OrderedPictures, Placed } from '../order-record';
import { orderPicture, orderPictures } from '../orders';
import type { PendingVisual } from '../pending/pending-visuals';
import type { Try } from '../retrying/asked-again';
import { mayBePaid, Undelivered } from '../undelivered';
import { countFailure, type Tally } from './tally';

/** One picture that a run orders, or several that come as one answer. */
export interface PictureTask {
  /** Which one it is, for the log and for what is told of it. */
  name?: string;
  /** Of the card that will come, and where; without a place, that of the first card that it makes good, or the next free one. */
  size: Size;
  at?: Point;
  /** The node from which it is seen to come, where that is not the one that works. */
  from?: CanvasNode;
  /** What is being done, while it is waited for. */
  verb?: string;
  /** It takes the place of something else: none is shown for it. */
  isUnseen?: boolean;
  /** The nodes that it is made from, by their ids: without them, it is not ordered any more. */
  madeFrom?: readonly string[];
  /** How it is made, by which `registerRetry` knows a failure of its own; and what it shows anew. */
  recipe: unknown;
  shot?: Shot;
  /** The cards of earlier failures that it makes good (`missingPictures`): they go when it comes, and only then. */
  again?: readonly ErrorNode[] | undefined;
  /** The id that its node gets, where somebody has to know it before. */
  id?: DeliveryId;
  /** Reads what is sent when its turn has come. Null when it is not wanted any more. */
  prepare(work: OngoingWork): Promise<Asked | null>;
  /** All of its node but the place. */
  describe(): ImageFields;
  /** Gives it a place on the canvas that is there already. Null when that cannot be any more. */
  place?: Ordered['place'];
  /** It has come; of several pictures, each of them. */
  arrived?(placed: Placed): void;
  /** It has not, for this reason. */
  failed?(failure: unknown): void;
}

/** What is asked, and of whom. */
export interface Asked extends Pick<Ordered, 'finish' | 'arrival'> {
  /** Who is asked, and stands in the log. */
  engineId: string;
  model?: string;
  /** Nobody is paid for it: it does not stand there. */
  isFree?: boolean;
  /** What an engine draws. Another service is asked by a function, which answers what `pictures` describes. */
  request: GenerateOptions | ((waiting: PaidWaiting) => Promise<unknown>);
  /** The answer has several pictures (`registerAnswer`). */
  pictures?: OrderedPictures['pictures'];
  /** How much room they take together, once they are known. */
  room?(answer: unknown): Size;
}

/** A picture whose place is kept until it comes. */
export interface Kept {
  task: PictureTask;
  visual: PendingVisual;
  /** For the cards that it makes good. */
  tries: readonly Try[];
  /** It is ordered now, or never will be: what is noted of it until then goes. */
  forget(): void;
}

/** What all pictures of a run have in common. */
export interface Making {
  work: OngoingWork;
  tally: Tally;
  /** Takes note of each picture that comes onto the canvas. */
  capture: CreationCapture;
  /** The orders of a run stand in one line of the log. */
  run: string;
  /** What the user is told before the reason of a failure: `unread` when nothing could be asked. */
  words: { failed: string; unread?: string };
}

/** What it was to be made from has gone, or nobody wants it any more: nothing has been ordered. */
class Unwanted extends Error {}

/** Never fails: what goes wrong with one picture is told in its place, and keeps no other from coming. */
export async function makePicture(kept: Kept, making: Making): Promise<void> {
  const { task, visual, tries, forget } = kept;
  const { work, tally, capture, words } = making;
  const { name = '' } = task;
  let hasAsked = false;
  visual.activate();
  try {
    await stopWithoutSources(work, task);
    const asked = await task.prepare(work);
    work.signal.throwIfAborted();
    if (!asked) throw new Unwanted();
    hasAsked = true;
    const others = await order(kept, asked, making);
    visual.stop();
    if (others) await tellOfOthers(task, visual, making, others);
  } catch (failure) {
    if (failure instanceof Unwanted) {
      tally.dropped += 1;
      visual.stop();
    } else if (isAbort(failure) || (work.signal.aborted && !mayBePaid(failure))) {
      visual.cancel();
      logBoot(`[gen] ${name} 已取消`);
      if (failure instanceof StillComing) tally.sent += 1;
    } else {
      countFailure(tally, failure);
      logBoot(`[gen] ${name} 失败 · ${failureText(failure)}`);
      const reason = explainShortly(failure);
      const failed = (!hasAsked && words.unread) || `${name}${words.failed}`;
      const what = failure instanceof Undelivered ? name : failed;
      // The cards that follow say the same.
      if (!tally.reasons.has(reason)) say([what, reason].filter(Boolean).join('：'), true);
      tally.reasons.add(reason);
      // Where something else is still there, a card is left for money only.
      const card = task.isUnseen && !mayBePaid(failure) ? '' : await visual.fail(failure);
      if (card && tries.length) for (const each of tries) each.replace(card);
      // What has been paid for can still be had by its card, and an earlier one is not there any more: no undo takes these.
      else if (card && !(failure instanceof Undelivered)) addToCapture(capture, { vdId: card });
      task.failed?.(failure);
    }
  } finally {
    forget();
    for (const each of tries) await each.end();
  }
}

function isAbort(failure: unknown): boolean {
  return isRecord(failure) && failure.name === 'AbortError';
}

/** Answers why others of the same answer have not come, if there are any. */
async function order({ task, visual, tries, forget }: Kept, asked: Asked, making: Making): Promise<unknown> {
  const { work, tally, capture, run } = making;
  const { scope, signal } = work;
  const { engineId, model, request, finish, arrival, pictures, room } = asked;
  const started = performance.now();
  let answered = started;
  let corner: Point | undefined;
  const at = () => corner ?? visual.position();
  const describe = () => {
    const { x, y } = visual.position();
    return { ...task.describe(), x: Math.round(x), y: Math.round(y) };
  };
  const take = (placed: Placed) => {
    // What was there before has only changed.
    if (placed.node && !capture.present.nodes.has(placed.id)) addToCapture(capture, placed.node);
    tally.made.push(placed.id);
    for (const each of tries) each.replace(placed.id);
    tally.sizes.add(`${placed.w}×${placed.h}`);
    task.arrived?.(placed);
  };
  const ask = (delivery: DeliveryId) =>
    askInTurn(engineId, { delivery, signal }, async () => {
      // It can have waited for minutes.
      await stopWithoutSources(work, task);
      const waiting = { delivery, signal };
      const answer = await (typeof request === 'function'
        ? request(waiting)
        : generate(engineId, { ...request, ...waiting }));
      answered = performance.now();
      visual.store();
      if (room) {
        visual.stop();
        if (scope.isOpen()) corner = freePlaceAt({ ...at(), ...room(answer) });
      }
      return answer;
    });
  const plans = {
    card: task.size,
    recipe: task.recipe,
    ...(tries.length && { again: tries.map(({ record }) => record) }),
    ...(!asked.isFree && { cost: { engineId, model, run } }),
    finish,
    arrival,
  };
  let others: unknown = null;
  // The order itself is noted from here on.
  forget();
  for (const each of tries) each.forget();
  if (pictures) others = (await orderPictures(scope, { ...plans, pictures, image: describe(), at, take }, ask)).failure;
  else {
    const one: Ordered = { ...plans, id: task.id, describe, place: task.place };
    take(await orderPicture(scope, one, async (delivery) => String(await ask(delivery))));
  }
  tally.times.push(answered - started);
  const [asking, saving] = [answered - started, performance.now() - answered].map(Math.round);
  logBoot(`[gen] ${task.name ?? ''} 完成 · ${model || engineId} · 推理 ${asking}ms · 保存 ${saving}ms`);
  return others;
}

/** Right before something is paid for. Only where its project is open is it known what has been deleted. */
async function stopWithoutSources({ scope, nodeId }: OngoingWork, { madeFrom = [] }: PictureTask): Promise<void> {
  if (scope.isOpen()) await scope.loaded;
  const needed = nodeId ? [nodeId, ...madeFrom] : madeFrom;
  if (scope.isOpen() && !needed.every(isOnCanvas)) throw new Unwanted();
}

/** Some pictures of an answer have come, and others not. A card stands for these, beside what has come. */
async function tellOfOthers(
  task: PictureTask,
  visual: PendingVisual,
  { work }: Making,
  failure: unknown,
): Promise<void> {
  const { scope, nodeId } = work;
  const { size, recipe, shot, from } = task;
  say(`还有图片没有送到画布：${failureText(failure)}`, true);
  const box = () => placeBeside(scope, { ...visual.position(), ...size });
  await placeErrorCard(scope, { box, failure, sourceId: from?.vdId ?? nodeId, recipe, shot });
}
