/*
 * Draws cards on a canvas and reads single pixels back, to tell what was drawn anew from what was
 * merely moved or shrunk. Where cards are recoloured inside withoutDrawing, the old grey marks a
 * picture that was kept, red a fresh one, and 0 a place with nothing on it. main.draw() makes one
 * drawing at once, while vi.waitFor leaves the rest to animation frames. Scene and view are reset
 * before each test, but the canvas is shared.
 */
import Konva from 'konva';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { clearScene } from '../clearing';
import { nodes } from '../node-list';
import { layers, stage } from '../stage';
import { openTestCanvas, putCard } from '../test-canvas';
import { setView } from '../view/view';
import { redrawView } from './redrawing';
import { redrawAround, redrawNodes } from './redrawing-nodes';
import { withoutDrawing } from './without-drawing';

const NEVER = 1_000_000;

openTestCanvas();

beforeEach(() => {
  clearScene();
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
});

/** The red of the canvas at a place. */
function redAt(x: number, y: number): number {
  // Counts in pixels of the canvas, not of the stage: at a ratio of 1.5, a card at 100 begins at
  // pixel 150.
  return layers().main.getContext().getImageData(x, y, 1, 1).data[0] ?? 0;
}

test('what has changed without a word is drawn once the user rests', async () => {
  // Animation frames stay real: the timer that fires after 1000 ms merely asks for a drawing,
  // which comes in a later frame and has to be waited for.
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
  expect([redAt(200, 150), redAt(400, 150)]).toEqual([0x88, 0xff]);
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  await vi.waitFor(() => expect([redAt(200, 150), redAt(400, 150)]).toEqual([0xff, 0xff]));
});

test('at rest the pictures are as sharp as the screen, and on the way only as the stage', () => {
  vi.stubGlobal('devicePixelRatio', 1.5);
  onTestFinished(() => {
    vi.unstubAllGlobals();
    layers().main.draw();
  });
  const { main } = layers();
  const widthAfter = (change: () => void) => {
    change();
    main.draw();
    return main.getNativeCanvasElement().width;
  };
  const card = putCard('card', 100, 100);
  expect(widthAfter(() => main.batchDraw())).toBe(1200);
  expect([redAt(149, 151), redAt(151, 151), redAt(299, 299), redAt(301, 299)]).toEqual([0, 0x88, 0x88, 0]);
  // Moved or drawn in part, it has no seams.
  expect(widthAfter(() => setView({ x: 2, y: 2, scale: 1 }, NEVER))).toBe(1200);
  expect(widthAfter(() => redrawAround([card], () => card.setAttrs({ fill: '#ff0000' })))).toBe(1200);
  // A pan by 2 is 3 whole pixels at a ratio of 1.5, so the picture could be moved; the card now
  // reaches from pixel 153 to 303.
  expect([redAt(151, 155), redAt(154, 155), redAt(301, 301)]).toEqual([0, 0xff, 0xff]);
  expect(widthAfter(() => redrawView(true))).toBe(1200);
  stage().scale({ x: 2, y: 2 });
  // A closer view cannot be made from the old picture, so all is drawn anew, and only then does
  // the canvas take the coarser ratio of 1.
  expect(widthAfter(() => redrawView(true))).toBe(800);
  expect(widthAfter(() => setView({ x: 0, y: 0, scale: 2 }, NEVER))).toBe(1200);
});

test('on the way to a wider view, only what lies around is drawn; at rest everything is', async () => {
  const { main } = layers();
  const [seen, outside] = [putCard('seen', 100, 100), putCard('outside', 1000, 100)];
  const widen = () => {
    setView({ x: 0, y: 0, scale: 1 }, NEVER);
    for (const card of [seen, outside]) card.setAttrs({ fill: '#888' });
    main.draw();
    // Without this, the new colour would have the whole layer drawn, and nothing would be left of
    // the old picture to shrink.
    withoutDrawing(() => {
      for (const card of [seen, outside]) card.setAttrs({ fill: '#ff0000' });
      stage().scale({ x: 0.5, y: 0.5 });
    });
    redrawView(true);
    main.draw();
  };
  widen();
  expect([redAt(75, 75), redAt(525, 75)]).toEqual([0x88, 0xff]);
  // With these, more than 300 things are in view, so the strips around the shrunk picture stay
  // empty for one frame.
  for (let place = 0; place < 300; place += 1) putCard(`${place}`, 500, 500);
  widen();
  expect([redAt(75, 75), redAt(525, 75)]).toEqual([0x88, 0]);
  // In a frame of its own: hundreds at once would hold up the movement.
  await vi.waitFor(() => expect(redAt(525, 75)).toBe(0xff));
  // The card still reaches from 50 to 100: filling the strips has not shrunk the picture a second
  // time, which would have put grey at 45.
  expect([redAt(75, 75), redAt(45, 75), redAt(105, 75)]).toEqual([0x88, 0, 0]);
  setView({ x: 0, y: 0, scale: 0.5 }, NEVER);
  main.draw();
  expect([redAt(75, 75), redAt(525, 75)]).toEqual([0xff, 0xff]);
});

test('a view of more than a frame can draw is filled in several, over what was there before', async () => {
  const { main } = layers();
  const cards = Array.from({ length: 1200 }, (_, place) =>
    putCard(`${place}`, (place % 40) * 200, Math.floor(place / 40) * 200),
  );
  main.draw();
  withoutDrawing(() => {
    for (const card of cards) card.setAttrs({ fill: '#ff0000' });
  });
  setView({ x: 0, y: 0, scale: 0.1 }, NEVER);
  main.draw();
  const [seenBefore, top, bottom] = [
    [5, 5],
    [605, 5],
    [605, 585],
  ] as const;
  const reds = () => [seenBefore, top, bottom].map(([x, y]) => redAt(x, y));
  expect(reds()).toEqual([0x88, 0, 0]);
  // Of about 1200 things, the first frame draws 300: a quarter of the height, down to about 150 of
  // 600 pixels.
  main.draw();
  expect(reds()).toEqual([0xff, 0xff, 0]);
  // Panning in the middle of the pass moves what is done, so the pass starts once more from the
  // top after reaching the bottom.
  setView({ x: 10, y: 0, scale: 0.1 }, NEVER);
  await vi.waitFor(() =>
    expect([redAt(15, 5), redAt(5, 5), redAt(615, 5), redAt(615, 585)]).toEqual([0xff, 0, 0xff, 0xff]),
  );

  // From near by there are few again.
  withoutDrawing(() => {
    for (const card of cards) card.setAttrs({ fill: '#440000' });
  });
  // All 1200 still count as being in view, but just 12 cards lie on the stage, few enough for a
  // single drawing.
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
  main.draw();
  expect([redAt(50, 50), redAt(650, 450)]).toEqual([0x44, 0x44]);
});

test('a node that cannot be drawn keeps no other from it', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = new Konva.Shape({
    sceneFunc() {
      throw new Error('this node is broken');
    },
  });
  // Added first, it is drawn before the card above it, which an error that got through would leave
  // out.
  layers().main.add(broken);
  nodes.push({ id: 'broken', type: 'card', sceneNode: Object.assign(broken, { vdId: 'broken', vdType: 'card' }) });
  putCard('above', 100, 100);
  layers().main.draw();
  expect([redAt(150, 150), log.mock.calls.length]).toEqual([0x88, 1]);
  log.mockRestore();
});
