import { guarded } from './guarded';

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

/** What a button does that takes its time: it is seen to be disabled meanwhile, and the user is told of a failure. */
export function whileBusy(run: () => unknown): (event: Event) => Promise<void> {
  return async ({ currentTarget: button }) => {
    if (!(button instanceof HTMLButtonElement)) return;
    // A button that is disabled loses the focus, and who works with the keyboard goes on from here.
    const byKeyboard = button.matches(':focus-visible');
    button.disabled = true;
    await guarded(run);
    button.disabled = false;
    if (byKeyboard && document.activeElement === document.body) button.focus();
  };
}
