import { failureText } from '../contract/plain';
import type { DeliveryId } from '../contract/services';
import { EngineError } from '../providers/engine-error';

/** The picture has been made, and is not in its project yet: it can be had without a new request. */
export class Undelivered extends Error {
  constructor(
    readonly order: DeliveryId,
    reason: unknown,
  ) {
    super(failureText(reason), { cause: reason });
  }
}

/** Its service takes longer than anybody waits, and still makes it. */
export class StillMade extends Undelivered {}

/** Whether something may have to be paid for that has not come. */
export function mayBePaid(failure: unknown): boolean {
  return failure instanceof Undelivered || (failure instanceof EngineError && failure.mayBeBilled);
}
