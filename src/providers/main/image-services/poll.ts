import { NoAnswer } from '../no-answer';
import { pause } from '../pause';
import { Refusal } from './service-record';
import { leftAlone } from './submit';

/** No question takes longer. What lies between two of them beyond that, the computer has slept. */
const LONGEST_QUESTION = 60_000;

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
    const answer = await unlessBusy(ask());
    const result = answer === undefined ? undefined : read(answer);
    if (result !== undefined) return result;
    left -= Math.min(Math.max(every, Date.now() - begun), every + LONGEST_QUESTION);
  }
  return null;
}

/**
 * The answer to a question about a job that is paid for. One that does not get through, or that the service has no time
 * for, is not the end of it: there is none then.
 */
export async function unlessBusy<Answer>(question: Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await question;
  } catch (failure) {
    if (failure instanceof NoAnswer || (failure instanceof Refusal && isPassing(failure.status))) return undefined;
    throw failure instanceof Refusal ? leftAlone(failure) : failure;
  }
}

function isPassing(status: number): boolean {
  return status >= 500 || [408, 425, 429].includes(status);
}
