import { TOO_MANY } from '../../../contract/services';
import type { Exchange, ServerTime } from '../exchange';
import { Refusal } from './service-record';

/** What a request takes along that orders work. */
export type Timed = Pick<Exchange, 'heard'>;

/** The step that orders the work, and with it the bill. Its failure tells how long the service had it by then. */
export async function submit<Result>(order: (timed: Timed) => Promise<Result>): Promise<Result> {
  let time: ServerTime = { worked: 0 };
  const heard = (told: ServerTime) => {
    time = told;
  };
  try {
    return await order({ heard });
  } catch (failure) {
    throw Object.assign(isFull(failure) ? new Refusal(TOO_MANY, failure.message) : (failure as Error), time);
  }
}

/** By what services call a full queue, where their status does not say it. */
const FULL = /^(414|421|429|throttling.*|task_queue_maxed)$/i;

function isFull(failure: unknown): failure is Refusal {
  return failure instanceof Refusal && FULL.test(failure.code);
}

/** What comes of an order that a service has taken on: however that fails, it may be done, and charged for. */
export async function taken<Result>(following: Promise<Result>): Promise<Result> {
  return following.catch((failure) => {
    throw Object.assign(failure, { worked: Number.POSITIVE_INFINITY });
  });
}
