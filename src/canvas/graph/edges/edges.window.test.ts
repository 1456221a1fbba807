/*
 * Lays edges between cards on a test canvas and checks them in two ways: by asking which edge lies
 * at a point or in a box, and by reading pixels of the layers they are drawn on. Before each test,
 * the same three cards and two edges are put out anew at scale 1, where points of the world and of
 * the stage are the same.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CanvasNode } from '../../stage/canvas-node';
import { clearScene } from '../../stage/clearing';
import { placeholderPicture } from '../../stage/media/pictures';
import { registerNodeKind } from '../../stage/node-kinds';
import { emptyHand, moveHand, takeInHand } from '../../stage/scene/hand';
import { syncScene } from '../../stage/scene/scene-runtime';
import { changeSelection } from '../../stage/selection';
import { layers } from '../../stage/stage';
import { openTestCanvas, putCard } from '../../stage/test-canvas';
import { showTexture } from '../../stage/textures/applying';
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
  // Some tests end with all lines hidden; without this, those after them would find no edges.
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
  // Drawn at once, so that the pixels show the present state. The strongest of three rows counts,
  // as a line may lie a pixel off.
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
  // The edge lies at y 150 and the reach is 10 / 1: 141 is 9 away and hits, 139 is 11 away and
  // misses.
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
  // Below `LEAST_ZOOM` the reach stays at 10 / 0.2 = 50 units instead of growing to 200: 101 is 49
  // away, 99 is 51.
  expect([found(101), found(99)]).toEqual(['to render', undefined]);
  localStorage.setItem('vd_lineshow', '0');
  expect(found(150)).toBeUndefined();
});

test('a box encloses an edge, or meets it', () => {
  // It ends half a unit before the edge does at x 400, which is within the `TOLERANCE` of 0.75.
  // The other edge leaves the box downwards, so it only meets it.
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
  // The only selected card is at neither end of this edge, which is therefore drawn as
  // `UNRELATED`: 0.12 of 255 is about 31.
  expect(strength('main', 300, 150)).toBeLessThan(50);
  markEdges('selected', ['to render']);
  // A mark is looked at before the focus, so it wins although the other card is still selected.
  expect(strength('main', 300, 150)).toBe(255);
  localStorage.setItem('vd_lineshow', '0');
  expect(strength('main', 300, 150)).toBe(0);
});

test('the edges of a node in the hand follow it, and leave the layer of the nodes meanwhile', () => {
  takeInHand([photo]);
  moveHand({ x: 0, y: 200 });
  // Half way, both are as far down as halfway between their ends.
  expect([strength('main', 300, 150), strength('drag', 300, 150)]).toEqual([0, 0]);
  // The photo's middle is now seen at y 350 and the render's stays at 150, so their line passes y
  // 250 half way.
  expect(strength('drag', 300, 250)).toBeGreaterThan(100);
  expect(edgeHitAtWorldPoint(300, 250)?.id).toBe('to render');
  // The card is put down where it was seen, at 100 + 200, so the line only changes layers.
  emptyHand(() => photo.y(300));
  expect(strength('drag', 300, 250)).toBe(0);
  expect(strength('main', 300, 250)).toBeGreaterThan(100);
});

test('lines are drawn from where a picture ends that has learned its size, however many there are', async () => {
  const sized = new Set<CanvasNode>();
  registerNodeKind({
    type: 'image',
    build: () => put('unused', 0, 0),
    write: ({ vdId, vdType }) => ({ id: vdId, type: vdType }),
    pictures: {
      picture: ({ vdId }) => (vdId.startsWith('far') ? 'photo.jpg' : ''),
      fullSize: (node) => (sized.has(node) ? { width: 1000, height: 100 } : undefined),
      // `add` answers the set, which is truthy, so the width is always set. The card's right side,
      // where its line begins, moves from x -2900 to -2000.
      showElement: (node) => sized.add(node) && node.width(1000),
    },
  });
  // With more than `MOST_NODES` cards, lines give way only to the targets of their own source.
  // These cards lie outside the area read below.
  for (let place = 0; place < 1001; place += 1) put(`${place}`, 700, 500);
  const far = Array.from({ length: 9 }, (_, place) => put(`far ${place}`, -3000, -300 * place));
  for (const [place, { vdId }] of far.entries())
    connect({ from: vdId, to: put(`render ${place}`, 400, 40 * place).vdId });
  const { main } = layers();
  const seen = (top = 0) => main.getContext().getImageData(0, top, 400, 300 - top).data;
  const difference = (one: Uint8ClampedArray, other: Uint8ClampedArray) =>
    one.filter((byte, place) => Math.abs(byte - (other[place] ?? 0)) > 128).length;
  syncScene();
  main.draw();
  const before = seen(280);
  for (const node of far) showTexture(node, placeholderPicture(), 32);
  // From the top to the bottom, it takes several frames.
  await vi.waitFor(() => expect(difference(seen(280), before)).toBeGreaterThan(100));
  const after = seen();
  main.batchDraw();
  main.draw();
  // Nine lines in other places would be thirty thousand.
  expect(difference(seen(), after)).toBeLessThan(2000);
});
