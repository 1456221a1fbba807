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
    throw isFull(failure) ? new Full(failure) : failure;
  }
}

/** The service has no place for the work now. It is told in the same words, whatever the service says of it. */
export class Full extends Refusal {
  constructor({ message, code }: Refusal) {
    super(429, `${message}（服务繁忙，任务没有提交）`, code);
  }
}

function isFull(failure: unknown): failure is Refusal {
  if (!(failure instanceof Refusal)) return false;
  const { status, code, message } = failure;
  return [429, 503].includes(status) || /^(414|421|429|throttling.*)$/i.test(code) || /queue|并发/i.test(message);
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
