/** Inputs that take no text. */
const UNTYPED = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit'];

const ARROWS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'];
const FAR = ['Home', 'End', 'PageUp', 'PageDown'];

/** The keys that a control uses while it has the focus. All others are for what it stands on. */
const USED: [controls: string, keys: readonly string[]][] = [
  [
    'button, summary, a[href], [role="button"], input:is([type="button"], [type="reset"], [type="submit"])',
    [' ', 'Enter'],
  ],
  ['input:is([type="color"], [type="file"], [type="image"])', [' ', 'Enter']],
  ['input[type="checkbox"]', [' ']],
  ['input[type="radio"]', [' ', ...ARROWS]],
  ['input[type="range"]', [...ARROWS, ...FAR]],
  ['select', [' ', 'Enter', ...ARROWS, ...FAR]],
];

/** Whether the user types into this element: it takes text, and lets it be changed. */
export function isTypingField(element: unknown): boolean {
  if (element instanceof HTMLInputElement) {
    return !element.disabled && !element.readOnly && !UNTYPED.includes(element.type);
  }
  if (element instanceof HTMLTextAreaElement) return !element.disabled && !element.readOnly;
  return element instanceof HTMLElement && element.isContentEditable;
}

/** Whether the user is typing: a text field has the focus that can be seen and written to. */
export function isEditableActiveElement(): boolean {
  const element = document.activeElement;
  return isTypingField(element) && element?.checkVisibility({ visibilityProperty: true }) === true;
}

/** Whether the control that has the focus does something with this key itself. */
export function isUsedByControl({ target, key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  if (!(target instanceof Element)) return false;
  // An open list has all keys, Escape among them.
  if (target.closest('select:open')) return true;
  // Letters choose among the options. While these are shown, one of them has the focus, and Escape hides them.
  const list = target.closest('select');
  if (list && !ctrlKey && !altKey && !metaKey && (key.length === 1 || list.matches(':open'))) return true;
  return USED.some(([controls, keys]) => keys.includes(key) && target.matches(controls));
}
