/*
 * Drives the keyboard handling in a browser: `press` sends a keydown to whatever has the focus,
 * and the commands and layers log in `done` what they did, in order. The listeners are added once
 * for the file, while page, log and commands are made anew for each test. Commands and open layers
 * live in module state that a new body does not clear, so their ends are gathered in `ends` and
 * run afterwards. Where the browser's own action counts, as with Tab, Enter on a button or undo in
 * a field, `userEvent` presses the keys instead.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import markup from '../../page/index.html?raw';
import { type Command, registerCommand, runCommand } from './commands';
import { canvasHasKeys, startKeyboard } from './keyboard';
import { isCanvasCovered, type Layer, openLayer } from './layers';

startKeyboard();

let done: string[] = [];
let selected = 0;
let ends: (() => void)[] = [];

const does = (id: string, keys: string[], more: Partial<Command> = {}): Command => ({
  id,
  label: id,
  keys,
  run: () => done.push(id),
  ...more,
});

beforeEach(() => {
  document.body.innerHTML = '<main id="main"><div id="canvas-wrap">canvas</div></main>';
  done = [];
  selected = 0;
  // With `selected` at 0, `align` cannot run, so ArrowLeft stays untaken until a test raises it.
  ends = [
    does('deselect', ['Escape'], { once: true }),
    does('delete', ['Delete', 'Backspace']),
    does('undo', ['Ctrl+Z']),
    does('align', ['ArrowLeft'], { when: () => selected > 1 }),
    does('arrange', ['F']),
    does('help', ['?', 'Shift+Slash'], { once: true }),
    does('next tab', ['Ctrl+Tab'], { reach: 'fields' }),
    does('figures', ['Ctrl+Alt+Shift+D'], { reach: 'everywhere' }),
  ].map(registerCommand);
});

afterEach(() => {
  // Ends of commands and of layers do nothing the second time, so what a test has already closed
  // can stay in the list.
  for (const end of ends) end();
});

/** Presses a key where the focus is; answers whether somebody has taken it. */
function press(keys: string, more: KeyboardEventInit = {}): boolean {
  const held = keys.split('+');
  // Without `cancelable`, `preventDefault` would have no effect and the answer would be false for
  // taken keys, too. `more` comes last, so it can replace any of these.
  const event = new KeyboardEvent('keydown', {
    key: held.pop() ?? '',
    ctrlKey: held.includes('Ctrl'),
    shiftKey: held.includes('Shift'),
    altKey: held.includes('Alt'),
    metaKey: held.includes('Meta'),
    bubbles: true,
    cancelable: true,
    ...more,
  });
  (document.activeElement ?? document.body).dispatchEvent(event);
  return event.defaultPrevented;
}

/** Puts something over the canvas, with the focus in its first control. */
function open(markup: string, layer: Omit<Layer, 'element'>): HTMLElement {
  const element = document.createElement('div');
  element.innerHTML = markup;
  document.body.append(element);
  const close = () => {
    element.remove();
    letGo();
    layer.close?.();
  };
  // The layer gets a `close` only if the test gave one, since `openLayer` makes the Escape command
  // from it.
  const letGo = openLayer({ element, ...layer, close: layer.close && close });
  ends.push(letGo);
  // This comes after `openLayer`, which notes what had the focus before and gives it back on
  // closing.
  element.querySelector<HTMLElement>('input, select, textarea, button')?.focus();
  return element;
}

test.each<[keys: string, event: KeyboardEventInit, done: string[]]>([
  ['Ctrl+Z', {}, ['undo']],
  ['Ctrl+z', {}, ['undo']],
  ['Meta+Z', {}, []],
  ['Ctrl+Shift+Z', {}, []],
  ['Ctrl+я', { code: 'KeyZ' }, ['undo']],
  ['Z', {}, []],
  // Wherever the sign is on the keyboard, and also while Chinese signs are typed.
  ['Shift+?', {}, ['help']],
  ['Ctrl+Alt+?', { modifierAltGraph: true }, ['help']],
  ['Ctrl+?', {}, []],
  ['Shift+？', { code: 'Slash' }, ['help']],
  // What the right Alt key types is no command.
  ['Ctrl+Alt+f', { modifierAltGraph: true }, []],
  // The input method has the key.
  ['F', { isComposing: true }, []],
  ['Process', { code: 'F' }, []],
  ['ArrowLeft', {}, []],
])('%s %j does %j', (keys, event, expected) => {
  // A press that runs nothing must also stay unprevented, so that the browser or an input method
  // can still use it.
  expect(press(keys, event)).toBe(expected.length > 0);
  expect(done).toEqual(expected);
});

test('on a Mac, Command does what Ctrl does', () => {
  vi.spyOn(navigator, 'platform', 'get').mockReturnValue('MacIntel');
  for (const keys of ['Meta+Z', 'Ctrl+Z', 'Meta+Shift+Z', 'Meta+Delete']) press(keys);
  expect(done).toEqual(['undo', 'undo']);
  vi.restoreAllMocks();
});

test('the press without a key that the browser makes of a chosen suggestion is let pass', () => {
  const failed = vi.fn();
  addEventListener('error', failed, { once: true });
  // A plain `Event` has no `key`, and the handler returns on that. An exception in a listener does
  // not come out of `dispatchEvent`; it is reported as an `error` event on the window, hence the
  // spy there.
  document.body.dispatchEvent(new Event('keydown', { bubbles: true }));
  removeEventListener('error', failed);
  expect(failed).not.toHaveBeenCalled();
});

test('of several commands with the same keys, the last one that can run now does; taken away, it leaves them to the others', () => {
  let hasEdge = false;
  // Registered after `delete`, it is asked first, but is passed over while `when` answers false.
  // The last `runCommand` finds no such id and does nothing.
  const takeAway = registerCommand(does('cut edge', ['Delete'], { when: () => hasEdge }));
  press('Delete');
  hasEdge = true;
  press('Delete');
  runCommand('cut edge');
  takeAway();
  press('Delete');
  runCommand('cut edge');
  expect(done).toEqual(['delete', 'cut edge', 'cut edge', 'delete']);
});

test.each<[control: string, its: string[], canvas: string[]]>([
  ['<input type="range">', ['ArrowLeft', 'Home'], ['Ctrl+Z', 'Delete', 'F']],
  ['<input type="checkbox">', [' '], ['Ctrl+Z', 'ArrowLeft', 'F']],
  ['<input type="radio">', [' ', 'ArrowLeft'], ['Ctrl+Z', 'Delete']],
  ['<button>x</button>', [' ', 'Enter'], ['Ctrl+Z', 'ArrowLeft', 'F']],
  ['<select><option>x</select>', [' ', 'ArrowLeft', 'F'], ['Ctrl+Z', 'Delete', 'Ctrl+Tab']],
  ['<input readonly>', [], ['F', 'Ctrl+Z']],
  ['<input>', ['F', 'Delete', 'ArrowLeft', 'Ctrl+Z', '?', 'Escape'], ['Ctrl+Tab', 'Ctrl+Alt+Shift+D']],
  ['<textarea></textarea>', ['F', 'Delete', 'Ctrl+Z'], ['Ctrl+Tab']],
  ['<div contenteditable tabindex="0">x</div>', ['F', 'Delete', 'Ctrl+Z'], ['Ctrl+Tab']],
])('%s keeps %j and leaves %j to the canvas', (control, its, canvas) => {
  selected = 2;
  // These give the canvas a use for Space, Enter and Home, as `selected = 2` does for ArrowLeft.
  // Otherwise nobody would take those keys, and the check that the control keeps them would prove
  // nothing.
  for (const key of [' ', 'Enter', 'Home']) ends.push(registerCommand(does(key, [key === ' ' ? 'Space' : key])));
  const panel = document.createElement('div');
  panel.innerHTML = control;
  document.getElementById('canvas-wrap')?.append(panel);
  panel.querySelector<HTMLElement>('*')?.focus();
  expect(its.filter((keys) => press(keys, keys === ' ' ? { code: 'Space' } : {}))).toEqual([]);
  expect(canvas.filter((keys) => !press(keys))).toEqual([]);
});

test('a full-screen tool has all keys: Delete deletes no nodes, and what it does not know is done nowhere', () => {
  const tool = open('<input type="range"><button>x</button>', {
    kind: 'screen',
    close: () => done.push('tool closed'),
    commands: [does('next', ['ArrowLeft']), does('undo stroke', ['Ctrl+Z'])],
  });
  // The slider has the focus and uses ArrowLeft itself, so `next` must wait until the button has
  // it. For the other three, the search ends at the screen, below which only commands that reach
  // `everywhere` are found; `fields`, as for Ctrl+Tab, is not enough.
  expect(['ArrowLeft', 'Delete', 'F', 'Ctrl+Tab'].map((keys) => press(keys))).toEqual([false, false, false, false]);
  press('Ctrl+Z');
  tool.querySelector('button')?.focus();
  press('ArrowLeft');
  press('Ctrl+Alt+Shift+D');
  expect([canvasHasKeys(), isCanvasCovered()]).toEqual([false, true]);
  press('Escape');
  press('Delete');
  expect(done).toEqual(['undo stroke', 'next', 'figures', 'tool closed', 'delete']);
  expect([canvasHasKeys(), isCanvasCovered()]).toEqual([true, false]);
});

test('a screen keeps the focus from the canvas, whoever would give it back there, and returns it', async () => {
  // Unlike `innerHTML`, `setHTMLUnsafe` also builds shadow roots declared in the markup. Tab
  // passes over the covered canvas as a whole only because `main` is a shadow host.
  document.body.setHTMLUnsafe(markup);
  const canvas = document.getElementById('canvas-wrap') as HTMLElement;
  canvas.insertAdjacentHTML('beforeend', '<input><button>x</button>');
  const [field, button] = [canvas.querySelector('input'), canvas.querySelector('button')];
  const tabsIntoCanvas = async () => {
    document.getElementById('win-close')?.focus();
    await userEvent.keyboard('{Tab}');
    return canvas.contains(document.activeElement);
  };
  expect(await tabsIntoCanvas()).toBe(true);
  field?.focus();
  const screen = document.createElement('div');
  screen.innerHTML = '<button>y</button>';
  document.body.append(screen);
  const close = openLayer({ element: screen, kind: 'screen' });
  expect(document.activeElement).toBe(document.body);
  expect(await tabsIntoCanvas()).toBe(false);
  screen.querySelector('button')?.focus();
  // The canvas button gets the focus for a moment; `returnFocus` then sends it back to the element
  // that it came from, the screen's button.
  button?.focus();
  expect(document.activeElement).toBe(screen.querySelector('button'));
  // The cover must be lifted before the field gets the focus back, or `returnFocus` would take it
  // away again.
  close();
  expect(document.activeElement).toBe(field);
  expect(await tabsIntoCanvas()).toBe(true);
});

test('Escape closes what is in front, one layer a press, however long it is held', () => {
  open('', { kind: 'panel', close: () => done.push('drawer') });
  open('<input>', { kind: 'screen', close: () => done.push('tool') });
  open('<button>x</button>', { kind: 'menu', close: () => done.push('menu') });
  for (let presses = 0; presses < 4; presses += 1) {
    press('Escape');
    // By now another layer is in front, so the held key finds a command other than the one it
    // began with, and nothing runs. On the fourth press `deselect` is found again, but it is
    // marked `once`.
    press('Escape', { repeat: true });
  }
  expect(done).toEqual(['menu', 'tool', 'drawer', 'deselect']);
});

test('Enter presses a button once, however long it is held, and goes on writing lines', async () => {
  const element = open('<button>pay</button><textarea></textarea>', { kind: 'screen' });
  element.querySelector('button')?.addEventListener('click', () => done.push('paid'));
  // Enter goes down three times, the last two as repeats. The handler prevents repeats on a button
  // only, so there is one click here, but three new lines in the textarea below.
  await userEvent.keyboard('{Enter>3/}');
  expect(done).toEqual(['paid']);
  element.querySelector('textarea')?.focus();
  await userEvent.keyboard('{Enter>3/}');
  expect(element.querySelector('textarea')?.value).toBe('\n\n\n');
});

test('a screen that Escape does not close keeps what lies below, too', () => {
  open('', { kind: 'panel', close: () => done.push('drawer') });
  open('', { kind: 'screen' });
  // Without `close` the screen has no command for Escape, and the search stops there: neither the
  // drawer nor `deselect` is reached.
  press('Escape');
  expect(done).toEqual([]);
});

test('an open drawer leaves the keys of the canvas to it, a menu does not', () => {
  open('', { kind: 'panel', commands: [does('pick', ['F'])] });
  press('F');
  press('Delete');
  expect(canvasHasKeys()).toBe(true);
  open('', { kind: 'menu' }).append('x');
  // The panel let Delete through to the canvas; the menu ends the search, so `delete` is logged
  // just once.
  press('Delete');
  expect([done, canvasHasKeys()]).toEqual([['pick', 'delete'], false]);
});

test('a press closes the menus that it misses, and nothing below them', () => {
  const pressOn = (element: Element | null) =>
    element?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  const opener = document.getElementById('canvas-wrap');
  const tool = open('tool', { kind: 'screen', close: () => done.push('tool') });
  const menu = open('menu', { kind: 'menu', opener, close: () => done.push('menu') });
  const submenu = open('submenu', { kind: 'menu', close: () => done.push('submenu') });
  // Layers are asked from the front, and the first one hit ends the round. A press on `menu`
  // therefore closes `submenu` and stops; one on `opener` counts as a hit on `menu`; one on `tool`
  // closes `menu` and stops at the screen.
  pressOn(submenu);
  expect(done).toEqual([]);
  pressOn(menu);
  expect(done).toEqual(['submenu']);
  pressOn(opener);
  expect(done).toEqual(['submenu']);
  pressOn(tool);
  pressOn(tool);
  expect(done).toEqual(['submenu', 'menu']);
});

test('the focus goes back to who works with keys; after a click, only to a field that was typed into', async () => {
  document.getElementById('canvas-wrap')?.insertAdjacentHTML('beforeend', '<button>b</button><input>');
  for (const [tag, withMouse, backTo] of [
    ['button', false, 'BUTTON'],
    ['button', true, 'BODY'],
    ['input', true, 'INPUT'],
  ] as const) {
    // A real key comes first, so that the browser shows the focus set by script next; `openLayer`
    // remembers only a focus that is shown.
    await userEvent.keyboard('{Tab}');
    document.querySelector<HTMLElement>(`#canvas-wrap ${tag}`)?.focus();
    const menu = open('<button>x</button>', { kind: 'menu', close: () => {} });
    // The press hits the menu, so it stays open, but the remembered button is forgotten. A
    // remembered text field is kept.
    if (withMouse) menu.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    press('Escape');
    expect(document.activeElement?.tagName, `${tag} ${withMouse}`).toBe(backTo);
  }
});

test('a key held down does only what it has begun with', () => {
  press('Ctrl+Z');
  press('Ctrl+Z', { repeat: true });
  press('?');
  press('?', { repeat: true });
  // It was pressed in a field that is gone.
  press('Delete', { repeat: true });
  // `undo` runs again while held, `help` is marked `once`, and the held Delete finds `help` still
  // noted as begun, so it deletes nothing.
  expect(done).toEqual(['undo', 'undo', 'help']);
});

test('Ctrl+Z takes back what was typed in a field, also after another one was used, and nothing on a covered canvas', async () => {
  const canvas = document.getElementById('canvas-wrap');
  if (canvas) canvas.innerHTML = '<textarea></textarea><input />';
  document.body.insertAdjacentHTML('beforeend', '<div><input /></div>');
  const [area, field, other] = [
    ...document.querySelectorAll<HTMLTextAreaElement | HTMLInputElement>('textarea, input'),
  ];
  const values = () => [area, field, other].map((each) => each?.value);
  const takeBack = () => userEvent.keyboard('{Control>}z{/Control}');
  area?.focus();
  await userEvent.keyboard('sofa');
  field?.focus();
  await userEvent.keyboard('lamp');
  area?.focus();
  // The first press takes back "lamp" in the other field, the second "sofa", since the browser
  // keeps one history for the page.
  for (let times = 0; times < 2; times += 1) await takeBack();
  expect(values()).toEqual(['', '', '']);
  await userEvent.keyboard('rug');
  ends.push(openLayer({ element: other?.parentElement ?? document.body, kind: 'screen' }));
  other?.focus();
  await userEvent.keyboard('oak');
  // The first press takes back "oak". The next in the history is "rug" on the covered canvas,
  // which `keepCovered` prevents, so further presses change nothing and the focus stays.
  for (let times = 0; times < 6; times += 1) await takeBack();
  expect([document.activeElement, ...values()]).toEqual([other, 'rug', '', '']);
});
