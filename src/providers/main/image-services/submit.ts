import { NoAnswer } from '../../../shell/main/network/no-answer';
import { Refusal } from './service-record';

const WARNING = '（可能已计费），请先到服务的后台确认，不要立刻重复提交';

/** The step that orders the work, and with it the bill. Where nobody knows whether it has arrived, the user learns that. */
export async function submit<Result>(step: Promise<Result>): Promise<Result> {
  try {
    return await step;
  } catch (failure) {
    if (failure instanceof NoAnswer && failure.failure !== 'unreachable') {
      throw outOfSight(
        new NoAnswer(failure.failure, `${failure.message}。任务可能已经提交${WARNING}`),
        failure.message,
      );
    }
    if (failure instanceof Refusal && LOST_SIGHT.includes(failure.status)) {
      throw outOfSight(new NoAnswer('broken', `${failure.message}。任务可能已经提交${WARNING}`), failure.message);
    }
    throw isFull(failure) ? new Refusal(TOO_MANY, failure.message) : failure;
  }
}

/** With this status, services say that they take no more just now; whoever says it in another way is told by it, too. */
export const TOO_MANY = 429;

function isFull(failure: unknown): failure is Refusal {
  if (!(failure instanceof Refusal)) return false;
  const { status, code, message } = failure;
  return /^(414|421|429|throttling.*)$/i.test(code || String(status)) || /queue|并发/i.test(message);
}

/** With these a server, or one before it, says that something broke after it had taken the request, or behind it. */
const LOST_SIGHT = [500, 502, 504, 520, 524];

/** What ends the following of a job that goes on at the service. */
export function leftAlone(failure: Error): Error {
  return outOfSight(new Error(`${failure.message}。任务已经提交${WARNING}`, { cause: failure }), failure.message);
}

/** Marks the failure of a job that may be done, and charged for, all the same. `reason` says nothing of that. */
export function outOfSight(failure: Error, reason = failure.message): Error {
  return Object.assign(failure, { billed: reason });
}
