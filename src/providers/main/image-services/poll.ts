import { NoAnswer } from '../no-answer';
import { pause } from './pause';

/**
 * Asks again and again, each time after a pause, until there is a result. Null when the time is over: the last question
 * can be asked just before. One that does not get through is not the end of a job that is paid for.
 */
export async function poll<Result>(
  { every, limit, signal }: { every: number; limit: number; signal?: AbortSignal },
  ask: () => Promise<Result | undefined>,
): Promise<Result | null> {
  const end = Date.now() + limit;
  while (Date.now() < end) {
    await pause(every, signal);
    const result = await ask().catch((failure) => {
      if (!(failure instanceof NoAnswer)) throw failure;
    });
    if (result !== undefined) return result;
  }
  return null;
}
