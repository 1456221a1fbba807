import { beforeEach, expect, test } from 'vitest';
import { clearScene } from '../../stage/clearing';
import type { CanvasNode } from '../../stage/node-kinds';
import { emptyHand, moveHand, takeInHand } from '../../stage/scene/hand';
import { changeSelection } from '../../stage/selection';
import { layers } from '../../stage/stage';
import { openTestCanvas, putCard } from '../../stage/test-canvas';
import { setView } from '../../stage/view/view';
import { connect, newGraphStore } from '../open-graph';
import { startGraph } from '../start-graph';
import { markEdges } from './edge-marks';
import { edgeHitAtWorldPoint, edgesInWorldBox } from './edges-on-canvas';

openTestCanvas();
startGraph();

/** The settled view draws everything anew; here, what is drawn stays to be seen. */
const NEVER = 1_000_000;

const put = (id: string, x: number, y: number) => putCard(id, x, y, 100, 100, 'image');
let photo: CanvasNode;
let detail: CanvasNode;

beforeEach(() => {
  localStorage.removeItem('vd_lineshow');
  clearScene();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
  photo = put('photo', 100, 100);
  put('render', 400, 100);
  detail = put('detail', 400, 400);
  connect({ id: 'to render', from: 'photo', to: 'render' });
  connect({ id: 'to detail', from: 'photo', to: 'detail' });
});

/** How much is drawn of a layer at a point of the stage, from 0 to 255. */
function strength(layer: 'main' | 'drag', x: number, y: number): number {
  layers()[layer].draw();
  return Math.max(
    ...[-1, 0, 1].map(
      (by) =>
        layers()
          [layer].getContext()
          .getImageData(x, y + by, 1, 1).data[3] ?? 0,
    ),
  );
}

test('the edge under the pointer is found from ten pixels away, at every zoom', () => {
  const found = (y: number) => edgeHitAtWorldPoint(290, y)?.id;
  expect([found(150), found(141), found(139)]).toEqual(['to render', 'to render', undefined]);
  expect(edgeHitAtWorldPoint(260, 145)).toEqual({
    id: 'to render',
    x: expect.closeTo(260, 1),
    y: expect.closeTo(150, 1),
    distance: expect.closeTo(5, 1),
    direction: { x: expect.any(Number), y: 0 },
  });
  setView({ x: 0, y: 0, scale: 0.5 }, NEVER);
  expect([found(131), found(129)]).toEqual(['to render', undefined]);
  setView({ x: 0, y: 0, scale: 0.05 }, NEVER);
  expect([found(101), found(99)]).toEqual(['to render', undefined]);
  localStorage.setItem('vd_lineshow', '0');
  expect(found(150)).toBeUndefined();
});

test('a box encloses an edge, or meets it', () => {
  const box = { x: 199.5, y: 100, width: 200, height: 100 };
  expect([edgesInWorldBox(box, true), edgesInWorldBox(box, false)]).toEqual([
    ['to render'],
    ['to render', 'to detail'],
  ]);
});

test('edges are drawn below the cards; one stands out when it is marked, others step back behind a selected node', () => {
  const usual = strength('main', 300, 150);
  expect(usual).toBeGreaterThan(100);
  changeSelection([photo]);
  expect(strength('main', 300, 150)).toBe(usual);
  changeSelection([detail]);
  expect(strength('main', 300, 150)).toBeLessThan(50);
  markEdges('selected', ['to render']);
  expect(strength('main', 300, 150)).toBe(255);
  localStorage.setItem('vd_lineshow', '0');
  expect(strength('main', 300, 150)).toBe(0);
});

test('the edges of a node in the hand follow it, and leave the layer of the nodes meanwhile', () => {
  takeInHand([photo]);
  moveHand({ x: 0, y: 200 });
  // Half way, both are as far down as halfway between their ends.
  expect([strength('main', 300, 150), strength('drag', 300, 150)]).toEqual([0, 0]);
  expect(strength('drag', 300, 250)).toBeGreaterThan(100);
  expect(edgeHitAtWorldPoint(300, 250)?.id).toBe('to render');
  emptyHand(() => photo.y(300));
  expect(strength('drag', 300, 250)).toBe(0);
  expect(strength('main', 300, 250)).toBeGreaterThan(100);
});
