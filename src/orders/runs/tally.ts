import { type Counted, newCount } from '../../canvas/stage/node-work/work-outcome';
import { Undelivered } from '../undelivered';

/** What has become of the pictures of a run so far. */
export interface Tally extends Counted {
  /** How many pictures are asked for, with those that were there before. */
  total: number;
  /** Requests under way. */
  active: number;
  /** Pictures that come by themselves: they had been sent for when the user cancelled. */
  sent: number;
  /** Orders that were not sent, since what they were to be made from has gone. */
  dropped: number;
  /** Why others have failed, as the user has been told. */
  reasons: Set<string>;
  /** How long each picture took that has been made, in milliseconds. */
  times: number[];
  /** How large the pictures are that have been made: `2048×1344`. */
  sizes: Set<string>;
}

export function newTally(total: number, { made, waiting }: Pick<Counted, 'made' | 'waiting'> = newCount()): Tally {
  const none = { active: 0, sent: 0, dropped: 0, reasons: new Set<string>(), times: [], sizes: new Set<string>() };
  return { ...newCount(), ...none, total, made: [...made], waiting: [...waiting] };
}

/** How many pictures have neither come nor failed. */
export function stillToCome({ total, made, waiting, failed, sent, dropped }: Tally): number {
  return Math.max(0, total - made.length - waiting.length - failed - sent - dropped);
}

/** A picture has not come. One that has been paid for only waits to be stored. */
export function countFailure(count: Counted, failure: unknown): void {
  if (failure instanceof Undelivered) count.waiting.push(failure.order);
  else count.failed += 1;
}

/**
 * What the user is told of pictures that have been paid for and wait to be stored; empty when there are none. The words stay
 * on generators, and are still true when the pictures have come.
 */
export function waitingWords({ waiting }: Pick<Counted, 'waiting'>): string {
  return waiting.length ? `另有 ${waiting.length} 张已付费，自动送到画布` : '';
}

/** What the user is told of all that has not come, and is no failure: what is paid for, and what nobody has ordered. */
export function missingWords({ waiting, sent, dropped }: Tally): string[] {
  return [
    waitingWords({ waiting }),
    sent ? `${sent} 张取消前已下单，自动送到画布` : '',
    dropped ? `来源已删除，${dropped} 张没有下单` : '',
  ].filter(Boolean);
}

/** Why nothing has come: after `failed` the reasons, where there are any. */
export function failureWords(tally: Tally, failed: string): string {
  return tally.reasons.size ? `${failed}：${[...tally.reasons].join('；')}` : missingWords(tally).join(' · ');
}
