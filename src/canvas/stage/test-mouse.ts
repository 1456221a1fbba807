import type { CDPSession } from '@vitest/browser-playwright';
import { cdp } from 'vitest/browser';

type Button = 'left' | 'middle' | 'right';
const BITS: Record<Button, number> = { left: 1, right: 2, middle: 4 };

interface MouseInput {
  dispatch: 'mousePressed' | 'mouseReleased' | 'mouseMoved' | 'mouseWheel';
  button?: Button | 'none';
  deltaY?: number;
}

const ALT = 1;
const CTRL = 2;
const SHIFT = 8;

/** The buttons that are held, the last one pressed at the end. */
let held: Button[] = [];
let modifiers = 0;

/** For tests: the mouse as the system moves it. Points are those of the tested page. */
export const mouse = {
  move: (x: number, y: number) => send(x, y, { dispatch: 'mouseMoved', button: held.at(-1) ?? 'none' }),

  async press(x: number, y: number, button: Button = 'left'): Promise<void> {
    held.push(button);
    await send(x, y, { dispatch: 'mousePressed', button });
  },

  /** Lets go of the button that was pressed last. */
  async release(x: number, y: number): Promise<void> {
    const button = held.pop();
    await send(x, y, { dispatch: 'mouseReleased', button: button ?? 'left' });
  },

  /** Lets go of all buttons where the page does not learn of it. */
  releaseUnseen(): void {
    held = [];
  },

  /** What the mouse does meanwhile, it does with Ctrl held. */
  async withCtrl(run: () => Promise<void>): Promise<void> {
    modifiers = CTRL;
    await run();
    modifiers = 0;
  },

  async withShift(run: () => Promise<void>): Promise<void> {
    modifiers = SHIFT;
    await run();
    modifiers = 0;
  },

  async withAlt(run: () => Promise<void>): Promise<void> {
    modifiers = ALT;
    await run();
    modifiers = 0;
  },

  /** One notch of the wheel, towards the user when `deltaY` is positive. */
  wheel: (x: number, y: number, deltaY: number) => send(x, y, { dispatch: 'mouseWheel', deltaY }),
};

/** A drag with a pen, or a finger: neither is a mouse to the page while it touches the screen. */
export async function dragByTouch(from: [number, number], to: [number, number]): Promise<void> {
  const session: CDPSession = cdp();
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: [number, number][]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: points.map(([x, y]) => inBrowser(x, y)) });
  await touch('touchStart', from);
  // The first steps tell the browser whether the page is to be scrolled.
  for (const part of [0.3, 0.6, 1]) {
    await touch('touchMove', [from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part]);
  }
  await touch('touchEnd');
}

/** The tested page is a frame in the browser's own page, and may be shown smaller there than it is. */
function inBrowser(x: number, y: number): { x: number; y: number } {
  const frame = window.frameElement?.getBoundingClientRect() ?? { left: 0, top: 0, width: innerWidth };
  const scale = frame.width / innerWidth;
  return { x: frame.left + x * scale, y: frame.top + y * scale };
}

async function send(x: number, y: number, { dispatch: type, ...input }: MouseInput): Promise<void> {
  const session: CDPSession = cdp();
  await session.send('Input.dispatchMouseEvent', {
    type,
    ...inBrowser(x, y),
    deltaX: 0,
    clickCount: 1,
    modifiers,
    buttons: held.reduce((bits, button) => bits | BITS[button], 0),
    ...input,
  });
}
