/*
 * Reads single pixels back from the nodes' layer to check what a drawing leaves there. One test
 * lets a pan and a named node leave an old colour standing until the rest timer draws everything;
 * the other puts a throwing node before a sound one. Both share one canvas, emptied and set back
 * to an unmoved view beforehand.
 */
import Konva from 'konva';
import { beforeEach, expect, test, vi } from 'vitest';
import { clearScene } from '../clearing';
import { nodes } from '../node-list';
import { layers } from '../stage';
import { openTestCanvas, putCard } from '../test-canvas';
import { setView } from '../view/view';
import { redrawNodes } from './redrawing-nodes';
import { withoutDrawing } from './without-drawing';

const NEVER = 1_000_000;

openTestCanvas();

beforeEach(() => {
  clearScene();
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
});

/** The red of the canvas at a place. */
function redAt(x: number, y: number): number {
  // getImageData takes pixels of the canvas and ignores its transform, so places given in stage
  // units hold at a pixel ratio of 1.
  return layers().main.getContext().getImageData(x, y, 1, 1).data[0] ?? 0;
}

test('what has changed without a word is drawn once the user rests', async () => {
  // Animation frames stay real: only the timer that draw() starts is moved by hand.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { main } = layers();
  const [first, second] = [putCard('first', 100, 100), putCard('second', 300, 100)];
  main.draw();
  withoutDrawing(() => first.setAttrs({ fill: '#ff0000' }));
  setView({ x: 50, y: 0, scale: 1 }, NEVER);
  main.draw();
  withoutDrawing(() => second.setAttrs({ fill: '#ff0000' }));
  redrawNodes([second]);
  main.draw();
  // After the pan by 50, x = 200 lies on the first card (150 in the world) and x = 400 on the
  // second (350). The first was merely moved with the old pixels, so it keeps 0x88.
  expect([redAt(200, 150), redAt(400, 150)]).toEqual([0x88, 0xff]);
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  // The rest timer only asks for a drawing through batchDraw, which comes with a later frame, so
  // the result is polled for.
  await vi.waitFor(() => expect([redAt(200, 150), redAt(400, 150)]).toEqual([0xff, 0xff]));
});

test('a node that cannot be drawn keeps no other from it', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = new Konva.Shape({
    sceneFunc() {
      throw new Error('this node is broken');
    },
  });
  // It goes onto the layer before the card, so its error comes while the card is still to be
  // drawn.
  layers().main.add(broken);
  nodes.push({ id: 'broken', type: 'card', sceneNode: Object.assign(broken, { vdId: 'broken', vdType: 'card' }) });
  putCard('above', 100, 100);
  layers().main.draw();
  expect([redAt(150, 150), log.mock.calls.length]).toEqual([0x88, 1]);
  log.mockRestore();
});
