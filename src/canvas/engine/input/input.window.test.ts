/*
 * Sends mouse presses and a window blur to the canvas and records who hears of them. The claimers'
 * answers decide how far a press travels, and the gestures registered later show that cancelling
 * goes on past a failure.
 */
import { expect, test, vi } from 'vitest';
import { layers, mount } from '../stage';
import { openTestCanvas, putCard } from '../test-canvas';
import { setView } from '../view/view';
import { claimPress, registerGesture } from './input';

openTestCanvas();

function press(clientX: number, clientY: number): void {
  const canvas = mount().querySelector('canvas') ?? mount();
  canvas.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, clientX, clientY }));
}

test('a press is offered in a fixed order, with the node and the world point under it, until somebody takes it', () => {
  const offered: unknown[] = [];
  // Claimed before `drag` but asked after it: the order of claiming does not count.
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

  press(270, 220);
  // World points are the press less the view's offset, divided by the scale: (270 - 50) / 2 = 110
  // and 220 / 2 = 110. `splice(0)` also empties the list for the next press.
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
  // The failing gesture is registered first, so the second one's `cancel` proves that the error
  // was caught.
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
