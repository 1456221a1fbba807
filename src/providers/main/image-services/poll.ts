import { failureText } from '../../../contract/plain';
import { NoAnswer } from '../../../shell/main/network/no-answer';
import { pause } from '../pause';
import { Refusal } from './service-record';

/** No question takes longer. What lies between two of them beyond that, the computer has slept. */
const LONGEST_QUESTION = 60_000;
/** While no server can be reached, the time counts so much less: nobody can know what the job is doing. */
const OFFLINE = 10;
/** How often in a row a service may say nothing of a job: some lose sight of it for a moment, or are busy in other words. */
const MOST_REFUSALS = 5;

interface Patience {
  /** How many milliseconds before each question. */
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
  for (let left = limit, refusals = 0; left > 0; ) {
    const begun = Date.now();
    await pause(every, signal);
    const answer = await ask().catch(passing);
    if (!(answer instanceof Refusal) || isBusy(answer)) refusals = 0;
    else if (++refusals === MOST_REFUSALS) throw answer;
    const result = answer instanceof Error ? undefined : read(answer);
    if (result !== undefined) return result;
    const passed = Math.min(Math.max(every, Date.now() - begun), every + LONGEST_QUESTION);
    left -= answer instanceof NoAnswer && answer.failure === 'unreachable' ? passed / OFFLINE : passed;
  }
  return null;
}

/** A failure that need not be the end of a job which is paid for. Fails with a refused key. */
export function passing(failure: unknown): Error {
  // Where a question is led elsewhere, as by the page of a portal, nothing is heard of the job.
  if (!(failure instanceof Refusal))
    return failure instanceof NoAnswer ? failure : new NoAnswer('broken', failureText(failure));
  if ([401, 403].includes(failure.status)) throw failure;
  return failure;
}

function isBusy({ status }: Refusal): boolean {
  return status >= 500 || [408, 425, 429].includes(status);
}
