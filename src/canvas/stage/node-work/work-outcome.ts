import { say } from '../say';

/**
 * - `made`: what was asked for is there, or a part of it.
 * - `nothing`: it was tried, and nothing has come of it.
 * - `cancelled`: the user has ended it, or its project has been closed. What had come by then stays.
 * - `waiting`: it goes on with a step of the user's. Pictures that have been paid for and cannot be stored yet wait, too.
 * - `refused`: it has not been begun.
 */
type Ending = 'made' | 'nothing' | 'cancelled' | 'waiting' | 'refused';

/** How something has ended that was to be done for the user, whoever has asked for it. */
export interface WorkOutcome {
  ending: Ending;
  /** The nodes that it has made or changed; of what waits, also those that are still to come, by the ids that they will have. */
  ids: readonly string[];
  /** In words for the user. */
  message: string;
  /** How much of what was asked for has failed. */
  failed: number;
}

/** What has become of several things that were asked for together. */
export interface Counted {
  /** The ids of the nodes that have come. */
  made: string[];
  /** The ids that those will have that have been paid for and could not be stored. */
  waiting: string[];
  failed: number;
}

export function newCount(): Counted {
  return { made: [], waiting: [], failed: 0 };
}

/** What has come counts more than what waits, and that more than what has failed. */
export function outcomeOf({ made, waiting, failed }: Counted, message: string, isCancelled = false): WorkOutcome {
  const end = (ending: Ending, ids: readonly string[] = made): WorkOutcome => ({ ending, ids, message, failed });
  if (isCancelled) return end('cancelled');
  if (made.length) return end('made');
  return waiting.length ? end('waiting', waiting) : end('nothing');
}

/** Nothing is begun, for this reason. */
export function refused(message: string): WorkOutcome {
  return { ending: 'refused', ids: [], message, failed: 0 };
}

/** Nothing is begun, for this reason, and the user is told. */
export function refuse(message: string): WorkOutcome {
  say(message, true);
  return refused(message);
}
