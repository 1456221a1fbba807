import { NoAnswer } from '../no-answer';
import { pause } from '../pause';
import { Refusal } from './service-record';
import { leftAlone } from './submit';

/** No question takes longer. What lies between two of them beyond that, the computer has slept. */
const LONGEST_QUESTION = 60_000;
/** While no server can be reached, the time counts so much less: nobody can know what the job is doing. */
const OFFLINE = 10;

interface Patience {
  /** So many milliseconds before each question. */
  every: number;
  /** After so many there is none any more. */
  limit: number;
  signal?: AbortSignal;
}

/**
 * Asks again and again, each time after a pause, until `read` finds a result in an answer, or fails because the job has.
 * Null when the time is over: the last question can be asked just before.
 */
export async function poll<Answer, Result>(
  { every, limit, signal }: Patience,
  ask: () => Promise<Answer>,
  read: (answer: Answer) => Result | undefined,
): Promise<Result | null> {
  for (let left = limit; left > 0; ) {
    const begun = Date.now();
    await pause(every, signal);
    const answer = await ask().catch(passing);
    const result = answer instanceof Error ? undefined : read(answer);
    if (result !== undefined) return result;
    const passed = Math.min(Math.max(every, Date.now() - begun), every + LONGEST_QUESTION);
    left -= answer instanceof NoAnswer && answer.failure === 'unreachable' ? passed / OFFLINE : passed;
  }
  return null;
}

/**
 * A failure that is not the end of a job which is paid for: a question has not got through, or the service has no time for
 * it. Fails with any other.
 */
export function passing(failure: unknown): Error {
  if (failure instanceof NoAnswer) return failure;
  if (!(failure instanceof Refusal)) throw failure;
  if (failure.status >= 500 || [408, 425, 429].includes(failure.status)) return failure;
  throw leftAlone(failure);
}
