import { failureText } from '../contract/plain';
import { toast } from '../shell/toast';

/** What a button does: it takes no second press while the first is at work, and tells the user of a failure. */
export function userAction<Arguments extends unknown[]>(
  run: (...given: Arguments) => Promise<unknown>,
): (...given: Arguments) => Promise<void> {
  let running = false;
  return async (...given) => {
    if (running) return;
    running = true;
    try {
      await run(...given);
    } catch (failure) {
      toast(`操作失败：${failureText(failure)}`, true);
    } finally {
      running = false;
    }
  };
}
