import type { Point } from './stage/view/view';

/** Held during a press, a click or a drag. */
interface Held {
  altKey?: boolean;
  ctrlKey?: boolean;
  /** The right one is 2. */
  button?: 0 | 2;
}

/**
 * For tests: what a user's hands do on the canvas, as the events that a browser makes of it, one right after the other.
 * The real mouse of a browser takes a frame for each of its moves. Points are those of the page.
 */
export const hands = {
  /** Presses keys: `Ctrl+Z`, `Delete`. */
  press(keys: string): void {
    const parts = keys.split('+');
    const key = parts.pop() ?? '';
    const held = { ctrlKey: parts.includes('Ctrl'), shiftKey: parts.includes('Shift') };
    for (const type of ['keydown', 'keyup']) {
      const event = new KeyboardEvent(type, { key, ...held, bubbles: true, cancelable: true });
      (document.activeElement ?? document.body).dispatchEvent(event);
    }
  },

  click(at: Point, held: Held = {}): void {
    point('down', at, held);
    point('up', at, held);
    mouseEvent('click', at, held);
  },

  /** With a finger. */
  tap(at: Point): void {
    const touch = new Touch({ identifier: 1, target: target(at), clientX: at.x, clientY: at.y });
    const more = { bubbles: true, cancelable: true, changedTouches: [touch] };
    const finger = { ...common(at), pointerId: 2, pointerType: 'touch', isPrimary: true };
    target(at).dispatchEvent(new PointerEvent('pointerdown', finger));
    target(at).dispatchEvent(new TouchEvent('touchstart', { ...more, touches: [touch] }));
    target(at).dispatchEvent(new PointerEvent('pointerup', finger));
    target(at).dispatchEvent(new TouchEvent('touchend', more));
  },

  /** `meanwhile` is done before the button goes up. */
  drag(from: Point, to: Point, held: Held = {}, meanwhile?: () => void): void {
    point('down', from, held);
    point('move', { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }, held);
    point('move', to, held);
    meanwhile?.();
    point('up', to, held);
    mouseEvent('click', to, held);
  },

  /** Drags with Alt and the right button. */
  cut(from: Point, to: Point): void {
    const held: Held = { altKey: true, button: 2 };
    point('down', from, held);
    point('move', to, held);
    point('up', to, held);
    mouseEvent('contextmenu', to, held);
  },

  /** Drags files from outside onto the canvas. */
  drop(files: readonly File[], at: Point): void {
    const event = new DragEvent('drop', { ...common(at), dataTransfer: transferOf(files) });
    target(at).dispatchEvent(event);
  },

  /** What the browser makes of Ctrl+V when the system's clipboard holds files. */
  pasteFiles(files: readonly File[]): void {
    const event = new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData: transferOf(files) });
    document.body.dispatchEvent(event);
  },
};

function point(what: 'down' | 'move' | 'up', at: Point, held: Held): void {
  const buttons = what === 'up' ? 0 : (held.button ?? 0) || 1;
  target(at).dispatchEvent(new PointerEvent(`pointer${what}`, { ...common(at), ...held, buttons, pointerId: 1 }));
  mouseEvent(`mouse${what}`, at, { ...held, buttons });
}

function mouseEvent(type: string, at: Point, more: MouseEventInit): void {
  target(at).dispatchEvent(new MouseEvent(type, { ...common(at), ...more }));
}

function common({ x, y }: Point): MouseEventInit {
  return { bubbles: true, cancelable: true, clientX: x, clientY: y };
}

function target({ x, y }: Point): Element {
  return document.elementFromPoint(x, y) ?? document.body;
}

function transferOf(files: readonly File[]): DataTransfer {
  const transfer = new DataTransfer();
  for (const file of files) transfer.items.add(file);
  return transfer;
}
