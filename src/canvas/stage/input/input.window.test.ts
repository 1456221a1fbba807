/*
 * Drives the stage's input with real and made-up mouse events and checks who hears of them. One
 * test canvas serves the whole file, so claimers, gestures and click followers registered by one
 * test stay for the next. Tests that need a view set it themselves and draw the main layer before
 * they press, since hits are looked up in what was drawn.
 */
import { expect, test, vi } from 'vitest';
import { layers, mount } from '../stage';
import { openTestCanvas, putCard } from '../test-canvas';
import { mouse } from '../test-mouse';
import { setView } from '../view/view';
import { claimPress, followClicks, registerGesture, suppressNextStageClick } from './input';

openTestCanvas();

function press(clientX: number, clientY: number): void {
  // No pointerdown comes first, so the press counts as a mouse's and is offered on mousedown.
  const canvas = mount().querySelector('canvas') ?? mount();
  canvas.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, clientX, clientY }));
}

test('a press is offered in a fixed order, with the node and the world point under it, until somebody takes it', () => {
  const offered: unknown[] = [];
  // Registered before 'drag' on purpose: the order of asking must not come from the order of
  // registering.
  claimPress('marquee', ({ node, world }) => {
    offered.push(['marquee', node?.vdId, world]);
    return true;
  });
  claimPress('drag', ({ node, world }) => {
    offered.push(['drag', node?.vdId, world]);
    return !!node;
  });
  putCard('card', 100, 100);
  setView({ x: 50, y: 0, scale: 2 });
  layers().main.draw();

  // With the view at x 50 and scale 2, (270 - 50) / 2 and 220 / 2 give 110, 110, inside the card.
  press(270, 220);
  expect(offered.splice(0)).toEqual([['drag', 'card', { x: 110, y: 110 }]]);
  press(60, 20);
  expect(offered).toEqual([
    ['drag', undefined, { x: 5, y: 10 }],
    ['marquee', undefined, { x: 5, y: 10 }],
  ]);
});

test('when the window loses the user, every gesture is cancelled, also after one that cannot be', () => {
  const failures = vi.spyOn(console, 'error').mockImplementation(() => {});
  const cancel = vi.fn();
  // The failing gesture goes first, so that `cancel` is reached only if its error is caught.
  registerGesture({
    cancel: () => {
      throw new Error('stuck');
    },
  });
  registerGesture({ cancel });
  dispatchEvent(new Event('blur'));
  expect(cancel).toHaveBeenCalledTimes(1);
  expect(failures).toHaveBeenCalledTimes(1);
});

test('the click that ends a gesture is swallowed, and only that one', async () => {
  const clicked: (string | undefined)[] = [];
  followClicks(({ node }) => clicked.push(node?.vdId));
  putCard('far', 300, 300);
  setView({ x: 0, y: 0, scale: 1 });
  layers().main.draw();
  const click = async (during = () => {}, x = 350) => {
    await mouse.press(350, 350);
    during();
    await mouse.release(x, 350);
  };
  await click();
  await click(suppressNextStageClick);
  await click();
  // Let go elsewhere, this press ends without a click.
  await click(suppressNextStageClick, 700);
  // Counts because the new pointerdown clears the suppression that no click used up.
  await click();
  await mouse.press(350, 350, 'right');
  await mouse.release(350, 350);
  expect(clicked).toEqual(['far', 'far', 'far']);
});

test('a press on the canvas takes the focus from whatever has it, and the page shows no menu there', async () => {
  for (const control of ['<input id="field">', '<input id="field" type="range">']) {
    document.body.insertAdjacentHTML('beforeend', control);
    const field = document.getElementById('field');
    field?.focus();
    // A dispatched event moves no focus by itself, so the blur must come from the press handler.
    mount().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    expect(document.activeElement).toBe(document.body);
    field?.remove();
  }
  // `dispatchEvent` answers false once a listener has prevented the default.
  expect(mount().dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))).toBe(false);
});
