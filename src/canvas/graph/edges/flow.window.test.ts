/*
 * Lets something work for a node and watches, by reading pixels, where the flow along its edges
 * appears and when it ends. Each test starts with four cards, one of them joined to the other
 * three, and with earlier work ended. The flow is drawn in animation frames, so the tests wait for
 * it instead of drawing it themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CanvasNode } from '../../stage/canvas-node';
import { clearScene } from '../../stage/clearing';
import { beginNodeWork } from '../../stage/node-work/node-work';
import { changeProject } from '../../stage/project-scope';
import { emptyHand, takeInHand } from '../../stage/scene/hand';
import { layers } from '../../stage/stage';
import { openTestCanvas, putCard } from '../../stage/test-canvas';
import { previewView, setView } from '../../stage/view/view';
import { connect, newGraphStore } from '../open-graph';
import { startGraph } from '../start-graph';

openTestCanvas();
startGraph();

let generator: CanvasNode;
let material: CanvasNode;

const ends: (() => void)[] = [];

beforeEach(() => {
  changeProject({ id: '别墅', name: '别墅', path: '/projects/别墅', createdAt: 1, lastOpened: 1 });
  // Work left running by a test would keep the flow going into the next. Some of it has ended
  // already, so an end may be called twice.
  for (const end of ends.splice(0)) end();
  clearScene();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
  putCard('photo', 0, 100, 100, 100, 'image');
  material = putCard('material', 0, 300, 100, 100, 'material');
  generator = putCard('generator', 300, 100, 100, 100, 'generator');
  putCard('result', 600, 100, 100, 100, 'image');
  connect({ from: 'photo', to: 'generator' });
  connect({ from: 'material', to: 'generator', port: 'material' });
  connect({ from: 'generator', to: 'result', role: 'result' });
});

/** Whether anything is drawn on a layer at a point of the stage. */
function isDrawn(layer: 'main' | 'flow', x: number, y: number): boolean {
  // Only this layer is drawn by hand: the flow has to appear through its own frames.
  if (layer === 'main') layers().main.draw();
  return (layers()[layer].getContext().getImageData(x, y, 1, 1).data[3] ?? 0) > 60;
}

/** Something begins to work for a node; the function answered ends it. */
function begin(node: CanvasNode): () => void {
  const work = beginNodeWork(node, { busy: '' });
  if ('ending' in work) throw new Error(work.message);
  ends.push(work.end);
  return work.end;
}

const photoFlows = () => isDrawn('flow', 200, 150);

test('edges flow while something works at one of their ends, and are drawn with all others before and after', async () => {
  const flowing = () => [photoFlows(), isDrawn('flow', 500, 150), isDrawn('main', 200, 150)];
  expect(flowing()).toEqual([false, false, true]);
  const first = begin(generator);
  // What goes to a finished result stays as it is.
  await vi.waitFor(() => expect(flowing()).toEqual([true, false, false]));
  // Begun before the first ends, so something is at work throughout. After that, only the line
  // from the material has work at an end.
  const second = begin(material);
  first();
  await vi.waitFor(() => expect(flowing()).toEqual([false, false, true]));
  expect(isDrawn('flow', 200, 250)).toBe(true);
  second();
  await vi.waitFor(() => expect(isDrawn('flow', 200, 250)).toBe(false));
  // A second run flows again.
  begin(generator);
  await vi.waitFor(() => expect(photoFlows()).toBe(true));
});

test('nothing is drawn for the flow during a zoom, nor for an edge in the hand, nor while lines are hidden', async () => {
  begin(generator);
  await vi.waitFor(() => expect(photoFlows()).toBe(true));
  takeInHand([generator]);
  await vi.waitFor(() => expect(photoFlows()).toBe(false));
  emptyHand();
  localStorage.setItem('vd_lineshow', '0');
  // The flow asked for its next frame before this line does, so it has drawn by the time the test
  // goes on.
  await new Promise(requestAnimationFrame);
  expect(photoFlows()).toBe(false);
  localStorage.removeItem('vd_lineshow');
  // Hiding the lines does not stop the frames, which go on while something works, so the flow
  // comes back by itself.
  await vi.waitFor(() => expect(photoFlows()).toBe(true));

  let draws = 0;
  layers().flow.on('draw', () => (draws += 1));
  // The zoom has to stay under way for the five frames below: the flow's steps go on meanwhile,
  // but skip the drawing.
  previewView({ x: 0, y: 0, scale: 1.5 });
  for (let frame = 0; frame < 5; frame += 1) await new Promise(requestAnimationFrame);
  expect(draws).toBe(0);
});
