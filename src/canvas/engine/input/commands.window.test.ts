/*
 * Sends key events to whatever has the focus and reads two things: whether the event's default was
 * prevented, which means a command took the key, and how often the spies ran. The commands are
 * registered once for both tests, and `selected` decides whether the first of them applies.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openTestCanvas } from '../test-canvas';
import { registerCommand } from './commands';

openTestCanvas();

const align = vi.fn();
const remove = vi.fn();
let selected = 0;
// `when` reads `selected` at each press, so a test can switch the command on by assigning the
// variable.
registerCommand({ id: 'align', label: '对齐', keys: ['ArrowLeft'], when: () => selected > 1, run: align });
registerCommand({ id: 'save', label: '保存', keys: ['Ctrl+S'], run: align });
registerCommand({ id: 'delete', label: '删除', keys: ['Delete', 'Backspace'], run: remove });

afterEach(() => {
  vi.clearAllMocks();
  document.getElementById('field')?.remove();
});

/** Presses a key where the focus is; answers whether the canvas has taken it. */
function press(key: string, modifiers: KeyboardEventInit = {}): boolean {
  // Without `cancelable`, `preventDefault` would do nothing and every press would look refused;
  // `bubbles` carries the event up to the listener on the window.
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers });
  (document.activeElement ?? document.body).dispatchEvent(event);
  return event.defaultPrevented;
}

test('a key runs its command, exactly with its modifiers and only when the command applies', () => {
  // A capital `S` matches too, since both sides are compared in lower case.
  expect(press('S', { ctrlKey: true })).toBe(true);
  expect(press('s', { metaKey: true })).toBe(false);
  expect(press('s', { ctrlKey: true, shiftKey: true })).toBe(false);
  expect(press('s')).toBe(false);
  expect(align).toHaveBeenCalledTimes(1);

  expect(press('ArrowLeft')).toBe(false);
  selected = 2;
  expect(press('ArrowLeft')).toBe(true);
  // `save` shares this spy: one call came from Ctrl+S, one from the arrow.
  expect(align).toHaveBeenCalledTimes(2);
});

test('no canvas key acts while the user types or answers a dialog', () => {
  const page: [markup: string, typing: boolean][] = [
    ['<input id="field">', true],
    ['<textarea id="field"></textarea>', true],
    ['<div id="field" contenteditable="true" tabindex="0">x</div>', true],
    ['<input id="field" readonly>', false],
    ['<button id="field">x</button>', false],
    ['<div id="field" tabindex="0" class="modal-mask">x</div>', true],
    ['<div id="field" tabindex="0" class="modal-mask" hidden>x</div>', false],
  ];
  for (const [markup, typing] of page) {
    document.body.insertAdjacentHTML('beforeend', markup);
    document.getElementById('field')?.focus();
    expect(press('Delete'), markup).toBe(!typing);
    document.getElementById('field')?.remove();
  }
  // Three rows have `typing` false: the readonly input, the button and the hidden mask.
  expect(remove).toHaveBeenCalledTimes(3);
});
