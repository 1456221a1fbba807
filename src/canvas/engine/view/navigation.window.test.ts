/*
 * Drives the canvas with synthetic wheel, pointer and key events and reads the outcome from the
 * view. The view is module state shared by the tests, so it is reset to the origin at zoom 1
 * before each one. Drags go through one helper with fixed offsets, which makes the expected view
 * after a successful pan x 50, y 20.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { layers, mount, wrap } from '../stage';
import { openTestCanvas, putCard } from '../test-canvas';
import { clientToWorld, setView, view, zoom } from './view';

openTestCanvas();

beforeEach(() => setView({ x: 0, y: 0, scale: 1 }));

function point(type: string, target: EventTarget, clientX: number, clientY: number, button = 0): void {
  const where = { clientX, clientY, button, pointerId: 1 };
  target.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, ...where }));
}

/**
 * The moves add up to 50 and 20. The final one, to 700, 500 after the release, would shift the
 * view far more if the pan were still running.
 */
function drag(target: EventTarget, x: number, y: number, button = 0): void {
  point('pointerdown', target, x, y, button);
  point('pointermove', target, x + 40, y - 10);
  point('pointermove', target, x + 50, y + 20);
  point('pointerup', target, x + 50, y + 20, button);
  point('pointermove', target, 700, 500);
}

const drawing = () => mount().querySelector('canvas') ?? mount();

test('the wheel zooms one step an event around the pointer, and the status bar shows the zoom', () => {
  const before = clientToWorld(210, 455);
  // Only a positive deltaY zooms out, so 0 counts as a step in. Three steps give 1.15³ ≈ 1.521,
  // shown as 152%.
  for (const deltaY of [-3, -300, 0]) {
    mount().dispatchEvent(new WheelEvent('wheel', { cancelable: true, deltaY, clientX: 210, clientY: 455 }));
  }
  expect(zoom()).toBeCloseTo(1.15 ** 3, 6);
  expect(clientToWorld(210, 455).x).toBeCloseTo(before.x, 6);
  expect(document.getElementById('st-zoom')?.textContent).toBe('152%');
});

test('the middle button pans from anywhere in the canvas area, and what lies there does not notice', () => {
  const panel = document.createElement('div');
  wrap().append(panel);
  const noticed = vi.fn();
  for (const type of ['pointerdown', 'pointermove', 'pointerup']) panel.addEventListener(type, noticed);
  drag(panel, 300, 300, 1);
  expect(view()).toEqual({ x: 50, y: 20, scale: 1 });
  expect(noticed).toHaveBeenCalledTimes(1); // the last move, after the button was let go
  panel.remove();
});

test('with Space held a drag pans, but not from a node; Space on a button stays with the button', () => {
  const space = (type: string) => {
    const event = new KeyboardEvent(type, { code: 'Space', key: ' ', bubbles: true, cancelable: true });
    (document.activeElement ?? document.body).dispatchEvent(event);
    return event;
  };
  putCard('card', 100, 100, 100, 100);
  // The search for a shape under the pointer reads what has been drawn, so the card must be drawn
  // before a press can hit it.
  layers().main.draw();

  drag(drawing(), 400, 400);
  expect(view().x).toBe(0);

  expect(space('keydown').defaultPrevented).toBe(true);
  drag(drawing(), 150, 150);
  expect(view().x).toBe(0);
  drag(drawing(), 400, 400);
  expect(view()).toEqual({ x: 50, y: 20, scale: 1 });
  space('keyup');
  drag(drawing(), 400, 400);
  expect(view().x).toBe(50);

  const button = document.createElement('button');
  document.body.append(button);
  button.focus();
  // The focused button makes the handler return before it prevents the default or marks Space as
  // held, so the next drag leaves x at 50.
  expect(space('keydown').defaultPrevented).toBe(false);
  drag(drawing(), 400, 400);
  expect(view().x).toBe(50);
  button.remove();
});

test('a pan ends where it stands when the window loses the user', () => {
  point('pointerdown', wrap(), 300, 300, 1);
  point('pointermove', wrap(), 330, 300);
  // No pointerup is sent: the pan ends through the cancel callback given to registerGesture.
  // Otherwise the next move would bring x to 100.
  dispatchEvent(new Event('blur'));
  point('pointermove', wrap(), 400, 300);
  expect(view().x).toBe(30);
});
