import { guarded } from '../../shell/guarded';

/** What a button does: it takes no second press while the first is at work, and tells the user of a failure. */
export function userAction<Arguments extends unknown[]>(
  run: (...given: Arguments) => unknown,
): (...given: Arguments) => Promise<void> {
  let running = false;
  return async (...given) => {
    if (running) return;
    running = true;
    await guarded(() => run(...given));
    running = false;
  };
}
