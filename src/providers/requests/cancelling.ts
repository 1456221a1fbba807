import type { DeliveryId } from '../../contract/services';
import { cancelled } from '../engine-error';
import type { PaidWaiting } from './picture-in-reply';

/** The user wants nothing more of a call, but its service has the order already, and may charge for it: the answer still comes. */
export class StillComing extends Error {
  override readonly name = 'AbortError';

  constructor(
    /** What the call would have answered, or failed with. */
    readonly answer: Promise<unknown>,
  ) {
    super('已取消，但请求已经送出');
  }
}

/** The orders that a service has now. */
const sent = new Set<DeliveryId>();

/**
 * Something that is paid for is sent, unless the user has cancelled it by now. Answers how it is waited for: an order that
 * has been sent is waited for to its end.
 */
export function sending({ signal, delivery }: PaidWaiting): PaidWaiting {
  signal?.throwIfAborted();
  if (!delivery) return { signal };
  sent.add(delivery);
  return { delivery };
}

/**
 * What comes of the work; fails as soon as the user wants nothing of it any more: with `cancelled()`, or with `StillComing`
 * when an order has been sent.
 */
export function untilCancelled<Result>(
  { signal, delivery = '' }: PaidWaiting,
  work: () => Promise<Result>,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) {
      reject(cancelled());
      return;
    }
    const working = work();
    const leave = () => reject(sent.has(delivery) ? new StillComing(working) : cancelled());
    signal?.addEventListener('abort', leave);
    working
      .then(resolve, (failure) => reject(signal?.aborted ? cancelled() : failure))
      .finally(() => {
        sent.delete(delivery);
        signal?.removeEventListener('abort', leave);
      });
  });
}
