import { addToCapture, type CreationCapture } from '../../canvas/editing/history/creation';
import { isOnCanvas } from '../../canvas/kinds/groups/group-node';
import type { ImageFields } from '../../canvas/kinds/image/add-image';
import type { Size } from '../../canvas/stage/media/pictures';
import type { OngoingWork } from '../../canvas/stage/node-work/node-work';
import { type Counted, newCount } from '../../canvas/stage/node-work/work-outcome';
import { say } from '../../canvas/stage/say';
import { randomBase36 } from '../../contract/ids';
import { failureText, isRecord } from '../../contract/plain';
import type { DeliveryId } from '../../contract/services';
import type { ErrorNode } from '../../orders/failed/error-node';
import { explainShortly } from '../../orders/failed/explanation';
import type { Placed } from '../../orders/order';
import { orderPicture } from '../../orders/orders';
import type { PendingVisual } from '../../orders/pending/pending-visuals';
import { replaceCard } from '../../orders/retrying/set-aside';
import { Undelivered } from '../../orders/undelivered';
import { StillComing } from '../../providers/requests/cancelling';
import { logBoot } from '../../shell/boot-log';
import { asVariant } from '../variants/add-variant';
import type { NewVariant } from '../variants/variant-record';

/** One picture that a run makes. */
export interface PictureTask {
  /** Which one it is, in the log. */
  name: string;
  /** What the user is told when it fails, before the reason. */
  failure: string;
  /** Of the card that will come. */
  size: Size;
  visual: PendingVisual;
  /** The nodes that it shows anew, by their ids: without them, it is not ordered any more. */
  madeFrom?: readonly string[];
  /** Has the picture made, and answers its address. */
  ask(signal: AbortSignal, delivery: DeliveryId): Promise<string>;
  /** All of its node but the place. */
  describe(): ImageFields;
  /** The card in whose place it comes. */
  again?: ErrorNode | undefined;
  /** It comes as a card of results, and not as a plain picture. */
  variant?: NewVariant;
  /** It has come. */
  arrived?(placed: Placed): void;
}

/** What is counted while a run goes on. */
export interface Tally extends Counted {
  /** Requests under way. */
  active: number;
  /** Pictures that come by themselves: they had been sent for when the user cancelled. */
  sent: number;
  /** Orders that were not sent, since what they were to be made from has gone. */
  dropped: number;
  /** Why, as the user has been told. */
  reasons: Set<string>;
  /** How long each picture took that has been made, in milliseconds. */
  times: number[];
  /** How large the pictures are that have been made: `2048×1344`. */
  sizes: Set<string>;
}

export function newTally(): Tally {
  return { ...newCount(), active: 0, sent: 0, dropped: 0, reasons: new Set(), times: [], sizes: new Set() };
}

interface Making {
  run: OngoingWork;
  tally: Tally;
  /** Takes note of each picture that comes onto the canvas. */
  capture: CreationCapture;
  /** What is asked for, for the log. */
  what: { engineId: string; model?: string; size: string };
  /** Requests under way at the same time. */
  atOnce: number;
  /** What has not been begun by then is given up. */
  endsWithFailure?: boolean;
  /** The tally has changed, or a second has passed. */
  tell(): void;
}

/** How many pictures have neither come nor failed. */
export function stillToCome(total: number, { made, waiting, failed, sent, dropped }: Tally): number {
  return total - made.length - waiting.length - failed - sent - dropped;
}

/**
 * What the user is told of pictures that have been paid for and wait to be stored; empty when there are none. The words stay
 * on generators, and are still true when the pictures have come.
 */
export function waitingWords({ waiting }: Counted): string {
  return waiting.length ? `另有 ${waiting.length} 张已付费，自动送到画布` : '';
}

/** The same of those that are paid for, though the user has cancelled. */
export function sentWords({ sent }: Tally): string {
  return sent ? `${sent} 张取消前已下单，自动送到画布` : '';
}

/** The same of those that will not be made. */
export function droppedWords({ dropped }: Tally): string {
  return dropped ? `来源已删除，${dropped} 张没有下单` : '';
}

/** A picture has not come. One that has been paid for only waits to be stored. */
export function countFailure(count: Counted, failure: unknown): void {
  if (failure instanceof Undelivered) count.waiting.push(failure.order);
  else count.failed += 1;
}

/** Makes pictures in this order, some at a time, and brings each into the project of the run as soon as it is there. */
export async function makePictures(tasks: readonly PictureTask[], making: Making): Promise<void> {
  const { run, tally, atOnce, endsWithFailure, tell } = making;
  const giveUp = () => {
    for (const { visual } of tasks) visual.cancel();
  };
  run.signal.addEventListener('abort', giveUp);
  const clock = setInterval(tell, 1000);
  const queue = tasks.values();
  const id = `run-${Date.now().toString(36)}-${randomBase36(5)}`;
  const work = async () => {
    for (const task of queue) {
      if (run.signal.aborted) return;
      if (await isGone(run, task)) {
        tally.dropped += 1;
        task.visual.stop();
        continue;
      }
      tally.active += 1;
      tell();
      await make(task, making, id);
      tally.active -= 1;
      tell();
      if (endsWithFailure && (tally.failed || tally.waiting.length)) break;
    }
  };
  try {
    await Promise.all(Array.from({ length: Math.max(1, Math.min(tasks.length, atOnce)) }, work));
  } finally {
    clearInterval(clock);
    // Places that nobody has come to.
    for (const { visual } of queue) visual.stop();
  }
}

/** What orders a picture, or what it is made from, has been deleted. Only where its project is open is that known. */
async function isGone({ scope, nodeId }: OngoingWork, { madeFrom = [] }: PictureTask): Promise<boolean> {
  if (scope.isOpen()) await scope.loaded;
  return scope.isOpen() && ![nodeId, ...madeFrom].every(isOnCanvas);
}

/** Never fails: what goes wrong with one picture is told in its place, and keeps no other from coming. */
async function make(task: PictureTask, { run, tally, capture, what }: Making, runId: string): Promise<void> {
  const { name, visual } = task;
  const describe = () => {
    const { x, y } = visual.position();
    return { ...task.describe(), x: Math.round(x), y: Math.round(y) };
  };
  const started = performance.now();
  let answered = started;
  const replace = () => task.again && replaceCard(run.scope, task.again);
  visual.activate();
  try {
    const { engineId, model } = what;
    const cost = { engineId, model, run: runId };
    const ordered = { describe, card: task.size, cost, ...(task.variant && asVariant(task.variant)) };
    const added = await orderPicture(run.scope, ordered, async (delivery) => {
      const address = await task.ask(run.signal, delivery);
      answered = performance.now();
      visual.store();
      return address;
    });
    visual.stop();
    replace();
    if (added.node) addToCapture(capture, added.node);
    task.arrived?.(added);
    tally.made.push(added.id);
    tally.times.push(answered - started);
    tally.sizes.add(`${added.w}×${added.h}`);
    const [asking, saving] = [answered - started, performance.now() - answered].map(Math.round);
    logBoot(`[gen] ${name} 完成 · ${model || '?'} · ${what.size || 'auto'} · 推理 ${asking}ms · 保存 ${saving}ms`);
  } catch (failure) {
    if (isRecord(failure) && failure.name === 'AbortError') {
      visual.cancel();
      if (failure instanceof StillComing) {
        tally.sent += 1;
        replace();
      }
      logBoot(`[gen] ${name} 已取消`);
      return;
    }
    countFailure(tally, failure);
    logBoot(`[gen] ${name} 失败 · ${failureText(failure)}`);
    const reason = explainShortly(failure);
    // The cards that follow say the same.
    if (!tally.reasons.has(reason)) say(`${failure instanceof Undelivered ? name : task.failure}：${reason}`, true);
    tally.reasons.add(reason);
    await visual.fail(failure);
    replace();
  }
}
