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

/** The same for work that takes its time: the button is seen to be disabled meanwhile. */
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
