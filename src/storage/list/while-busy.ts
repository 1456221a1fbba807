/** What a button does: it takes no second press while the first is at work. */
export function whileBusy(run: () => Promise<void>): (event: Event) => Promise<void> {
  return async ({ currentTarget: button }) => {
    if (!(button instanceof HTMLButtonElement)) return;
    // A button that is disabled loses the focus, and who works with the keyboard goes on from here.
    const byKeyboard = button.matches(':focus-visible');
    button.disabled = true;
    try {
      await run();
    } finally {
      button.disabled = false;
      if (byKeyboard && document.activeElement === document.body) button.focus();
    }
  };
}
