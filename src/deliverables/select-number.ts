/** The field that is being pressed, if nobody wrote in it before. */
let entered: EventTarget | null = null;

export function pressNumber({ currentTarget }: Event): void {
  entered = currentTarget === document.activeElement ? null : currentTarget;
  // A press on what is selected there from before would only end that, and later than the click.
  if (entered) getSelection()?.empty();
}

/**
 * The first press on a number selects it: what is typed then takes its place, where it would stand beside its digits. The next
 * press, and a hand that drags, choose a part of it.
 */
export function selectNumber({ currentTarget: field }: Event): void {
  const isEntered = field === entered;
  entered = null;
  if (isEntered && field instanceof HTMLInputElement && field.selectionStart === field.selectionEnd) field.select();
}
