/*
 * Puts cards on a test canvas and asks which ports show, where the pointer meets one and which
 * pixels the port layer paints; the last test is about where a new node may be placed. Canvas and
 * graph are started once for the whole run, so cards, edges and view are reset before each test.
 * The cards span y 100 to 500, which is why probes look at y 300, the middle where the ports sit.
 * World and canvas coordinates agree only while the view is at its origin with scale 1.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { clearScene } from '../../stage/clearing';
import { emptyHand, moveHand, takeInHand } from '../../stage/scene/hand';
import { hideNode, showNode } from '../../stage/scene/hiding';
import { layers } from '../../stage/stage';
import { nextFrame, openTestCanvas, putCard } from '../../stage/test-canvas';
import { clampGraphNodeWorld } from '../../stage/view/on-screen';
import { setView } from '../../stage/view/view';
import { connect, newGraphStore } from '../open-graph';
import { startGraph } from '../start-graph';
import { graphPortHasConnection, graphPortNearWorldPoint, graphPorts } from './ports';

openTestCanvas();
startGraph();

const put = (id: string, x: number, type = 'image') => putCard(id, x, 100, 200, 400, type);
const shown = () => graphPorts().map(({ node, side }) => `${node.vdId} ${side}`);

beforeEach(() => {
  clearScene();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
});

test('a card in view has the ports of its kind, where no other card covers them', () => {
  for (const [place, type] of ['note', 'compare', 'variant'].entries()) put(type, 10 + place * 250, type);
  // A note has no port, a compare card only an input and a variant only an output. Sorting keeps
  // the order of the nodes out of the comparison.
  expect(shown().sort()).toEqual(['compare in', 'variant out']);
  const layout = put('layout', 400, 'layout');
  expect(shown().sort()).toEqual(['compare in', 'layout in', 'layout out', 'variant out']);
  hideNode(layout, 'panel');
  expect(shown()).not.toContain('layout in');
  showNode(layout, 'panel');

  const photo = put('photo', 150);
  // The photo spans 150 to 350 and so lies on the input of the compare card at 260.
  expect(shown().sort()).toEqual(['layout in', 'layout out', 'photo in', 'photo out', 'variant out']);
  takeInHand([photo]);
  moveHand({ x: 300, y: 0 });
  // Carried to 450 to 650, it uncovers that input and covers the output of the layout at 600
  // instead.
  expect(shown().sort()).toEqual(['compare in', 'layout in', 'photo in', 'photo out', 'variant out']);
  emptyHand();
  setView({ x: -500, y: 0, scale: 1 });
  // The screen now begins at world x 500. The photo is back at 150, or its output at 650 would
  // show as well.
  expect(shown().sort()).toEqual(['layout out', 'variant out']);
});

test('a port is as large on the screen at every zoom, until it would hide its card', () => {
  put('photo', 100);
  const reach = () => {
    const port = (x: number) => !!graphPortNearWorldPoint(x, 300);
    return [100, 300].map((edge) => {
      // Walks to the left, so out of the card from its edge at 100 and into it from the one at
      // 300. Step 0 is a hit too, hence the one taken off below.
      const inside = Array.from({ length: 100 }, (_, step) => step).filter((step) => port(edge - step));
      return inside.length - 1;
    });
  };
  expect(reach()).toEqual([14, 14]);
  setView({ x: 0, y: 0, scale: 0.5 });
  expect(reach()).toEqual([28, 28]);
  // The pointer can still take hold of the card between its ports.
  setView({ x: 0, y: 0, scale: 0.05 });
  // At this scale 14 pixels are 14 / 0.05 = 280 units, more than the 200 that the card is wide.
  expect(graphPortNearWorldPoint(200, 300)).toBeUndefined();
  expect(graphPortNearWorldPoint(300, 300)?.side).toBe('out');
  setView({ x: 0, y: 0, scale: 0.5 });
  putCard('long screenshot', 500, 100, 36, 400, 'image');
  expect(graphPortNearWorldPoint(518, 300)).toBeUndefined();
  expect(graphPortNearWorldPoint(536, 300)?.side).toBe('out');
});

test('a port is marked where an edge begins or ends', () => {
  const [photo, render] = [put('photo', 100), put('render', 500)];
  const bright = (x: number) => {
    layers().port.draw();
    const [red = 0] = layers().port.getContext().getImageData(x, 300, 1, 1).data;
    return red > 200;
  };
  expect([bright(300), bright(500)]).toEqual([false, false]);
  connect({ from: 'photo', to: 'render' });
  expect([bright(100), bright(300), bright(500), bright(700)]).toEqual([false, true, true, false]);
  expect([graphPortHasConnection(photo, 'in'), graphPortHasConnection(render, 'in')]).toEqual([false, true]);
});

test('the ports of a picture that moves are drawn in the frame that shows it elsewhere', async () => {
  const photo = put('photo', 100);
  const isPortAt = async (x: number) => {
    // Waits for a single frame, asked for after the move, so that ports drawn a frame late fail
    // the test.
    await new Promise(requestAnimationFrame);
    return layers().port.getContext().getImageData(x, 300, 1, 1).data[3] === 255;
  };
  takeInHand([photo]);
  await nextFrame();
  moveHand({ x: 50, y: 0 });
  expect(await isPortAt(150)).toBe(true);
  await nextFrame();
  emptyHand(() => photo.x(400));
  expect(await isPortAt(400)).toBe(true);
});

test('a new node comes onto the screen as a whole, or begins there', () => {
  const at = (x: number, y: number, size = 100) => Object.values(clampGraphNodeWorld({ x, y }, size, size));
  // The stage is 800 wide: 800 - 16 - 100 = 684 keeps the margin on the right. What is too large
  // to fit begins at the margin of 16.
  expect([at(300, 200), at(790, -50), at(50, 50, 2000)]).toEqual([
    [300, 200],
    [684, 16],
    [16, 16],
  ]);
  setView({ x: 100, y: 0, scale: 0.5 });
  // The margin in world units: (16 - 100) / 0.5 = -168 and 16 / 0.5 = 32.
  expect(at(-500, 0)).toEqual([-168, 32]);

  // A panel that is open on the right covers nothing new.
  document.documentElement.style.setProperty('--side-panel', '300px');
  onTestFinished(() => void document.documentElement.style.removeProperty('--side-panel'));
  setView({ x: 0, y: 0, scale: 1 });
  // The panel takes its width off the right: 800 - 300 - 16 - 100 = 384.
  expect([at(790, 100), at(300, 200)]).toEqual([
    [384, 100],
    [300, 200],
  ]);
});
