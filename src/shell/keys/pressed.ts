const SIGN = /^[^\p{L}\p{N}\s]$/u;
const LATIN = /^[\p{ASCII}]*$/u;

/** Whether an event is the press of these keys, written as a command has them: `Ctrl+Shift+Z`. */
export function isPressed(keys: string, event: KeyboardEvent): boolean {
  const { key, code, ctrlKey, shiftKey, altKey, metaKey } = event;
  // The right Alt key of many keyboards, which can count as Ctrl and Alt, types signs and means no command.
  const isAltGraph = event.getModifierState('AltGraph');
  // Where a sign stands differs, and so does what helps to type it.
  if (SIGN.test(keys) && key === keys) return isAltGraph || !(ctrlKey || altKey || metaKey);

  const held = keys.toLowerCase().split('+');
  const last = held.pop();
  // A keyboard for another script has the letters of commands where others have them.
  const letter = LATIN.test(key) ? key : code.replace(/^Key/, '');
  return (
    !isAltGraph &&
    holdsCtrl(event) === held.includes('ctrl') &&
    shiftKey === held.includes('shift') &&
    altKey === held.includes('alt') &&
    (metaKey && !isMac()) === held.includes('meta') &&
    (letter.toLowerCase() === last || code.toLowerCase() === last)
  );
}

/** Whether Ctrl is held, or what does its work on a Mac: there, a click with Ctrl is one with the right button. */
export function holdsCtrl({ ctrlKey, metaKey }: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>): boolean {
  return ctrlKey || (metaKey && isMac());
}

function isMac(): boolean {
  return navigator.platform.startsWith('Mac');
}

/** Whether a click or a drag adds to what is selected. */
export function addsToSelection(event: Pick<MouseEvent, 'ctrlKey' | 'metaKey' | 'shiftKey'>): boolean {
  return holdsCtrl(event) || event.shiftKey;
}
