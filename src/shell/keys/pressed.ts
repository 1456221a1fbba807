const SIGN = /^[^\p{L}\p{N}\s]$/u;

/** Whether an event is the press of these keys, written as a command has them: `Ctrl+Shift+Z`. */
export function isPressed(keys: string, event: KeyboardEvent): boolean {
  const { key, code, ctrlKey, shiftKey, altKey, metaKey } = event;
  // The right Alt key of many keyboards, which can count as Ctrl and Alt, types signs and means no command.
  const isAltGraph = event.getModifierState('AltGraph');
  // Where a sign stands differs, and so does what helps to type it.
  if (SIGN.test(keys) && key === keys) return isAltGraph || !(ctrlKey || altKey || metaKey);

  const held = keys.toLowerCase().split('+');
  const last = held.pop();
  return (
    !isAltGraph &&
    ctrlKey === held.includes('ctrl') &&
    shiftKey === held.includes('shift') &&
    altKey === held.includes('alt') &&
    metaKey === held.includes('meta') &&
    (key.toLowerCase() === last || code.toLowerCase() === last)
  );
}
