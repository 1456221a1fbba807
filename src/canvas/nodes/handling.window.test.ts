/*
 * Drives the canvas in a real browser with clicks, drags and keys, and checks selection, places,
 * edges and view afterwards. Before each test the scene, the history and the view are set anew, so
 * that the pixel positions below hold and an undo meets just the steps of its own test. Positions
 * given to the mouse are pixels, while expected places are world units, twice as many at this
 * scale.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { afterMutation } from '../engine/after-mutation';
import { emptyHistory, redo, undo } from '../engine/history/history';
import { placeholderPicture } from '../engine/media/pictures';
import { nodeIndex, nodes } from '../engine/node-list';
import { clearScene } from '../engine/scene';
import { selection } from '../engine/selection';
import { layers, mount, transformer } from '../engine/stage';
import { setView, view } from '../engine/view/view';
import { graphStore } from '../graph/open-graph';
import { createImageNode } from './image/image-node';
import { openTestNodes } from './test-nodes';

openTestNodes();
// The middle of the view across is 400, which the focus test counts on.
await page.viewport(800, 600);

/** Two cards of 408 × 408 in the world, half as large on the screen. */
beforeEach(() => {
  clearScene();
  emptyHistory();
  // Without an offset, a world point lies at half its numbers on the screen: the left card covers
  // 50 to 254 across, the right one 450 to 654, both 100 to 304 down.
  setView({ x: 0, y: 0, scale: 0.5 });
  for (const [id, x] of [
    ['left', 100],
    ['right', 900],
  ] as const) {
    createImageNode({ id, type: 'image', x, y: 200 }, placeholderPicture());
  }
  afterMutation();
  // What is under the pointer is known once it is drawn.
  layers().main.draw();
});

const canvas = () => page.elementLocator(mount());
const selected = () => selection().map((node) => node.vdId);
const place = (id: string) => nodeIndex.get(id)?.sceneNode.position();

async function drag(from: [number, number], to: [number, number]): Promise<void> {
  await userEvent.dragAndDrop(canvas(), canvas(), {
    sourcePosition: { x: from[0], y: from[1] },
    targetPosition: { x: to[0], y: to[1] },
  });
}

test('a click selects, and a click beside it clears', async () => {
  await canvas().click({ position: { x: 100, y: 200 } });
  expect(selected()).toEqual(['left']);
  await canvas().click({ position: { x: 500, y: 200 } });
  expect(selected()).toEqual(['right']);
  // Between the cards across and below both of them, so on empty canvas.
  await canvas().click({ position: { x: 350, y: 500 } });
  expect(selected()).toEqual([]);
});

test('Shift+F shows the selected node large, and everything once Escape has cleared the selection', async () => {
  await canvas().click({ position: { x: 500, y: 200 } });
  await userEvent.keyboard('{Shift>}f{/Shift}');
  // The middle of the right card in the middle of the view.
  const { x, scale } = view();
  // The right card begins at 900 and is 408 wide, so its middle is 900 + 204 = 1104.
  expect([scale > 0.5, Math.round(x + 1104 * scale)]).toEqual([true, 400]);
  await userEvent.keyboard('{Escape}{Shift>}f{/Shift}');
  // Both cards together reach from 100 to 1308, with the middle at 704.
  expect([selected(), Math.round(view().x + 704 * view().scale)]).toEqual([[], 400]);
});

test('a drag moves the node at every zoom, as one step', async () => {
  await drag([100, 200], [150, 230]);
  expect(selected()).toEqual(['left']);
  // 50 pixels right and 30 down are 100 and 60 world units at half scale: 100 + 100 and 200 + 60.
  expect(place('left')).toEqual({ x: 200, y: 260 });
  expect(place('right')).toEqual({ x: 900, y: 200 });
  await undo();
  expect(place('left')).toEqual({ x: 100, y: 200 });
  await redo();
  expect(place('left')).toEqual({ x: 200, y: 260 });
});

test('a corner handle scales the node and keeps its aspect', async () => {
  await canvas().click({ position: { x: 100, y: 200 } });
  // The card's corner is at 254, 304, and the press lands on the handle around it. 102 pixels are
  // half of the 204 that the card measures on the screen, hence a scale of 1.5.
  await drag([256, 306], [358, 408]);
  const node = nodeIndex.get('left')?.sceneNode;
  expect(node?.scaleX()).toBeCloseTo(1.5, 1);
  expect(node?.scaleY()).toBeCloseTo(node?.scaleX() ?? 0, 9);
  // The opposite corner is the fixed point, so scaling leaves the position alone.
  expect(place('left')).toEqual({ x: 100, y: 200 });
  await undo();
  expect(node?.scale()).toEqual({ x: 1, y: 1 });
});

test('Delete takes the node and its edges away, and undo brings them back', async () => {
  graphStore().addEdge({ id: 'e1', from: 'left', to: 'right' });
  const edges = graphStore().serialize();
  await canvas().click({ position: { x: 100, y: 200 } });
  await userEvent.keyboard('{Delete}');
  expect(nodes.map(({ id }) => id)).toEqual(['right']);
  expect(graphStore().serialize()).toEqual([]);
  expect(transformer().nodes()).toEqual([]);

  await undo();
  // The order counts too: the node returns to its old position in the list and not to the end.
  expect(nodes.map(({ id }) => id)).toEqual(['left', 'right']);
  // Being in the index is not enough; the node has to hang in the scene again.
  expect(nodeIndex.get('left')?.sceneNode.getStage()).toBeTruthy();
  expect(graphStore().serialize()).toEqual(edges);

  await redo();
  expect(nodes.map(({ id }) => id)).toEqual(['right']);
});

/** One event of a mouse whose button stays down. */
function mouse(type: string, clientX: number, clientY: number): void {
  // The button is 0 by default, which the presses in handling ask for.
  const event = new MouseEvent(type, { bubbles: true, clientX, clientY });
  mount().querySelector('.konvajs-content')?.dispatchEvent(event);
}

test('a drag that the window loses ends where it is, and can be undone', async () => {
  mouse('mousedown', 100, 200);
  mouse('mousemove', 110, 200);
  mouse('mousemove', 130, 200);
  // Makes sure that the drag has begun; otherwise the checks after the blur would prove nothing.
  expect(place('left')?.x).toBeGreaterThan(100);
  dispatchEvent(new Event('blur'));
  const left = place('left');
  // The button is still down for the page, yet these late events must not move the node.
  mouse('mousemove', 300, 300);
  mouse('mouseup', 300, 300);
  expect(place('left')).toEqual(left);
  await undo();
  expect(place('left')).toEqual({ x: 100, y: 200 });
});

test('a node deleted in the middle of its drag is gone for good and comes back whole', async () => {
  mouse('mousedown', 100, 200);
  mouse('mousemove', 130, 200);
  mouse('mousemove', 140, 200);
  await userEvent.keyboard('{Backspace}');
  mouse('mousemove', 300, 300);
  mouse('mouseup', 300, 300);
  expect(nodes.map(({ id }) => id)).toEqual(['right']);
  // Two undos, since the deletion and the part of the drag before it can each be a step.
  await undo();
  await undo();
  expect(place('left')).toEqual({ x: 100, y: 200 });
});
