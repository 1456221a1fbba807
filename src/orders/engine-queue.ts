import { say } from '../canvas/stage/say';
import { addressOf } from '../providers/engine-configs';
import { cancelled, EngineError } from '../providers/engine-error';
import { engineOf } from '../providers/registry/engines';
import type { PaidWaiting } from '../providers/requests/picture-in-reply';
import { noteTurn } from './orders';

/** After it was asked too often, an engine is left alone for so many milliseconds, then for twice as long, up to the most. */
const PAUSE = { first: 2600, most: 20_000 };

/**
 * After so many milliseconds of such pauses, an engine that takes nothing is asked no more. A network that was there before, as
 * when the computer has slept, is soon back.
 */
const PATIENCE = { busy: 5 * 60_000, away: 60_000 };

interface Waiter {
  go(): void;
  fail(failure: unknown): void;
}

/** All that is asked of one engine, by whichever run. As long as the engine takes all of it, nothing waits. */
interface Queue {
  engine: string;
  active: number;
  /** How many requests may be under way. */
  most: number;
  pause: number;
  /** Nothing is asked just now. */
  isResting: boolean;
  /** Why it takes nothing now, and for how long it was left alone because of that. */
  reason: keyof typeof PATIENCE | null;
  rested: number;
  /** The address at which it was last reached. */
  reachedAt: string | null;
  waiting: Waiter[];
}

const queues = new Map<string, Queue>();

/**
 * Asks an engine's service for something, whatever `ask` wants of it; that fails with an `EngineError`. Asked too often, or
 * out of reach for a while, the service is asked again later, and with it all that others want of it: in their order, first
 * one by one. What may have been done is never asked again.
 */
export async function askInTurn<Result>(
  engine: string,
  { delivery = '', signal }: PaidWaiting,
  ask: () => Promise<Result>,
): Promise<Result> {
  const queue = queueOf(engine);
  for (let isFirst = true; ; isFirst = false) {
    const mustWait = queue.isResting || queue.active >= queue.most;
    if (mustWait) await noteTurn(delivery, true);
    await turn(queue, isFirst, signal);
    try {
      if (mustWait) await noteTurn(delivery, false);
      const result = await ask();
      widen(queue);
      return result;
    } catch (failure) {
      const reason = whyLater(failure, queue);
      if (!reason) throw failure;
      narrow(queue, reason, failure);
    } finally {
      queue.active -= 1;
      callNext(queue);
    }
  }
}

function queueOf(engine: string): Queue {
  const open = { active: 0, most: Number.POSITIVE_INFINITY, pause: 0, reason: null, rested: 0 };
  const queue = queues.get(engine) ?? { engine, ...open, isResting: false, reachedAt: null, waiting: [] };
  queues.set(engine, queue);
  return queue;
}

/**
 * Why the same request can be made later, before which nothing is ordered: too many were made, or the network has gone. An
 * address that never led anywhere is told at once.
 */
function whyLater(failure: unknown, { engine, reachedAt }: Queue): keyof typeof PATIENCE | null {
  if (!(failure instanceof EngineError) || failure.endsOrder) return null;
  if (failure.failure === 'busy') return 'busy';
  const isAway = failure.failure === 'broken' || (failure.failure === 'unreachable' && reachedAt === addressOf(engine));
  return isAway ? 'away' : null;
}

/** Whoever has waited already comes before those who have not been asked for yet. */
function turn(queue: Queue, isLast: boolean, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const leave = () => {
      queue.waiting = queue.waiting.filter((each) => each !== waiter);
      reject(cancelled());
    };
    const end = (how: () => void) => {
      signal?.removeEventListener('abort', leave);
      how();
    };
    const waiter: Waiter = { go: () => end(resolve), fail: (failure) => end(() => reject(failure)) };
    if (signal?.aborted) {
      reject(cancelled());
      return;
    }
    signal?.addEventListener('abort', leave);
    if (isLast) queue.waiting.push(waiter);
    else queue.waiting.unshift(waiter);
    callNext(queue);
  });
}

function callNext(queue: Queue): void {
  if (queue.isResting) return;
  while (queue.active < queue.most) {
    const next = queue.waiting.shift();
    if (!next) return;
    queue.active += 1;
    next.go();
  }
}

/** It takes requests: the next time, twice as many at once. */
function widen(queue: Queue): void {
  queue.reachedAt = addressOf(queue.engine);
  queue.reason = null;
  queue.pause = 0;
  queue.most = queue.most < 8 ? queue.most * 2 : Number.POSITIVE_INFINITY;
}

/** Fails when that has gone on for too long, for all who wait. */
function narrow(queue: Queue, reason: keyof typeof PATIENCE, failure: unknown): void {
  queue.most = 1;
  if (queue.reason !== reason) {
    Object.assign(queue, { reason, rested: 0, pause: 0 });
    const what = reason === 'busy' ? '请求过于频繁，图片会排队等候，自动继续' : '暂时连不上，网络恢复后自动继续';
    say(`${engineOf(queue.engine)?.label ?? queue.engine} ${what}`);
  }
  if (queue.rested > PATIENCE[reason]) {
    queue.reason = null;
    for (const each of queue.waiting.splice(0)) each.fail(failure);
    throw failure;
  }
  // Several that were under way have been refused at once.
  if (queue.isResting) return;
  queue.pause = Math.min(PAUSE.most, queue.pause * 2 || PAUSE.first);
  queue.rested += queue.pause;
  queue.isResting = true;
  setTimeout(() => {
    queue.isResting = false;
    callNext(queue);
  }, queue.pause);
}
