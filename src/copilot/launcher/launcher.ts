/** The button that opens the assistant, and what moves on it. */
export interface Launcher {
  readonly button: HTMLButtonElement;
  /** The assistant is open, or no longer: the button makes room for it, and nothing moves there meanwhile. */
  setOpen(isOpen: boolean): void;
  /** Something is being carried out: a dot on the button says so, also while the assistant is closed. */
  setBusy(isBusy: boolean): void;
}

/**
 * Puts the button into the canvas's lower right corner. `toggle` is called when the user presses it, never without a
 * project.
 */
export function startLauncher(_toggle: () => void): Launcher {
  throw new Error('The launcher is still to come');
}
