/*
 * Drives the canvas with mouse, pen and keys in a real browser and checks where nodes end up, how
 * many undo steps that took and which pixels are seen. Each test starts with three cards at a
 * scale of 0.5, an empty history and a counter of changes at zero. Pointer positions are pixels of
 * the window, places of nodes are world units, so a way of 50 pixels moves a node by 100. After
 * each test the button is released and the scene cleared, as the page is shared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createImageNode } from '../../kinds/image/image-node';
import { afterMutation, followMutations } from '../../stage/after-mutation';
import { clearScene } from '../../stage/clearing';
import { emptyHistory, historyDepth, redo, undo } from '../../stage/history/history';
import { canvasNodes, nodeById, nodes } from '../../stage/node-list';
import { selection } from '../../stage/selection';
import { layers, mount, transformer } from '../../stage/stage';
import { dragByTouch, mouse } from '../../stage/test-mouse';
import { clientToWorld, setView, view } from '../../stage/view/view';
import { openProject, openTestNodes } from '../../test-nodes';
import { setSelection } from '../selection/selection';

openTestNodes();
// The pointer positions, and the 800 × 600 sheet in `seen`, count on this size.
await page.viewport(800, 600);

let changes = 0;
followMutations('save', () => {
  changes += 1;
});

/** Three cards of 408 × 408 in the world, half as large on the screen; the second lies over the first. */
beforeEach(() => {
  setView({ x: 0, y: 0, scale: 0.5 });
  // On the screen the corners are at (50, 50), (150, 100) and (450, 250), and each card is 204
  // pixels wide. So (80, 80) hits only "under", and (600, 400) only "apart".
  put('under', 100, 100, '#c04020');
  put('over', 300, 200, '#2040c0');
  put('apart', 900, 500, '#40a040');
  open();
});

afterEach(async () => {
  // A test that fails halfway can leave the button down, which would disturb the next one.
  await mouse.release(790, 590);
  clearScene();
});

/**
 * The order matters: afterMutation itself counts as a change, so history and counter are emptied
 * after it.
 */
function open(): void {
  afterMutation();
  emptyHistory();
  changes = 0;
  // What is under the pointer is known once it is drawn.
  layers().main.draw();
}

/**
 * Plain and differently coloured pictures, so that a moved card shows in the pixels.
 */
function put(id: string, x: number, y: number, color: string): void {
  const picture = document.createElement('canvas');
  Object.assign(picture, { width: 40, height: 40 });
  const context = picture.getContext('2d');
  if (context) {
    context.fillStyle = color;
    context.fillRect(0, 0, 40, 40);
  }
  createImageNode({ id, type: 'image', x, y }, picture);
}

const place = (id: string) => nodeById(id)?.position();
const selected = () => selection().map((node) => node.vdId);

async function drag(from: [number, number], to: [number, number]): Promise<void> {
  await mouse.press(...from);
  await mouse.move(...to);
  await mouse.release(...to);
}

/** How many pixels of two pictures differ by more than the rounding of a colour. */
function difference(one: ImageDataArray, other: ImageDataArray): number {
  // The arrays hold four values for a pixel and each is counted alone, so one changed pixel can
  // count more than once.
  return one.reduce((count, value, index) => count + Number(Math.abs(value - (other[index] ?? 0)) > 2), 0);
}

/** What the user sees of the canvas now. */
async function seen(): Promise<ImageDataArray> {
  // The first callback runs before its frame is painted; in the second, that frame is done.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  const sheet = new OffscreenCanvas(800, 600).getContext('2d');
  if (!sheet) throw new Error('no canvas');
  sheet.fillRect(0, 0, 800, 600);
  // Takes all canvases in document order, each where it stands on the screen, so a picture moved
  // by a CSS transform is included. One without width is left out, because drawImage would throw.
  for (const layer of mount().querySelectorAll('canvas')) {
    const { left, top } = layer.getBoundingClientRect();
    if (layer.width) sheet.drawImage(layer, left, top);
  }
  return sheet.getImageData(0, 0, 800, 600).data;
}

test('a drag takes the pressed node along, at every zoom, as one step', async () => {
  // 50 and 30 pixels at a scale of 0.5 are 100 and 60 in the world: (100, 100) becomes (200, 160).
  await drag([80, 80], [130, 110]);
  expect([selected(), place('under'), place('over')]).toEqual([['under'], { x: 200, y: 160 }, { x: 300, y: 200 }]);
  expect([changes, historyDepth().undo]).toEqual([1, 1]);
  await undo();
  expect(place('under')).toEqual({ x: 100, y: 100 });
  await redo();
  expect(place('under')).toEqual({ x: 200, y: 160 });
});

test('a press that hardly moves is a click, and a drag back to its beginning is no step', async () => {
  // Three pixels each way are still a click. Below, the pointer goes 40 pixels away and returns,
  // which must neither be saved nor become a step.
  await drag([80, 80], [83, 83]);
  expect(place('under')).toEqual({ x: 100, y: 100 });
  await mouse.press(80, 80);
  await mouse.move(120, 80);
  await drag([80, 80], [80, 80]);
  expect([place('under'), changes, historyDepth().undo]).toEqual([{ x: 100, y: 100 }, 0, 0]);
});

test('whoever still holds Ctrl after choosing several drags them, or another one alone', async () => {
  const choose = (...ids: string[]) => setSelection(canvasNodes().filter(({ vdId }) => ids.includes(vdId)));
  choose('under', 'apart');
  await mouse.withCtrl(() => drag([80, 80], [130, 110]));
  expect([selected(), place('under'), place('over')]).toEqual([
    ['under', 'apart'],
    { x: 200, y: 160 },
    { x: 300, y: 200 },
  ]);
  // Now "under" is not selected: it moves alone, and the selection stays with "apart".
  choose('apart');
  await mouse.withCtrl(() => drag([130, 110], [80, 80]));
  expect([selected(), place('under'), historyDepth().undo]).toEqual([['apart'], { x: 100, y: 100 }, 2]);
});

test('a pen drags nodes and frames them as the mouse does', async () => {
  await dragByTouch([80, 80], [130, 110]);
  expect([place('under'), selected(), historyDepth().undo]).toEqual([{ x: 200, y: 160 }, ['under'], 1]);
  // Begins on empty ground, so it draws a frame, which holds "apart" from (450, 250) to (654,
  // 454).
  await dragByTouch([420, 230], [780, 590]);
  expect(selected()).toEqual(['apart']);
});

test('however many are selected, all move, and stay selected', async () => {
  // These lie from x = 2000 on, which is 1000 pixels and outside the window: nodes out of sight
  // have to move as well.
  for (let count = 0; count < 30; count += 1) put(`more ${count}`, 2000 + count, 0, '#888');
  open();
  setSelection(canvasNodes(), true);
  const before = canvasNodes().map((node) => node.x());
  await drag([80, 80], [90, 80]);
  expect(canvasNodes().map((node, index) => node.x() - (before[index] ?? 0))).toEqual(before.map(() => 20));
  expect([selected().length, historyDepth().undo]).toEqual([33, 1]);
});

test('while nodes are dragged the main layer is not drawn, and the end of the drag changes no pixel', async () => {
  setSelection(canvasNodes(), true);
  const before = await seen();
  await mouse.press(80, 80);
  await mouse.move(86, 80);
  // Lets the drawing that belongs to the start of the drag finish before draws are counted.
  await seen();
  let draws = 0;
  layers().main.on('draw.test', () => {
    draws += 1;
  });
  await mouse.move(180, 131);
  const during = await seen();
  expect(draws).toBe(0);
  await mouse.release(180, 131);
  layers().main.off('draw.test');
  // Its frame and handles would otherwise count as a difference.
  transformer().nodes([]);
  const after = await seen();
  expect(difference(during, after)).toBe(0);
  // Makes sure that something moved at all; otherwise the equality above would prove nothing.
  expect(difference(during, before)).toBeGreaterThan(10_000);
});

test('a zoom in the middle of a drag leaves the node under the pointer', async () => {
  await mouse.press(80, 80);
  await mouse.move(130, 80);
  await mouse.wheel(130, 80, 120);
  await mouse.move(140, 90);
  await mouse.release(140, 90);
  // Asked after the zoom, so it is in the new scale. With -1 digits, toBeCloseTo allows less than
  // 5 units of difference.
  const { x, y } = clientToWorld(140, 90);
  // It was taken hold of 60 to the right of its corner, and as far down.
  expect(place('under')?.x).toBeCloseTo(x - 60, -1);
  expect(place('under')?.y).toBeCloseTo(y - 60, -1);
});

test('with Alt, copies are dragged off the selected nodes, as one step', async () => {
  // Alt with a mere click makes no copy.
  await mouse.withAlt(() => drag([80, 80], [80, 80]));
  expect(nodes).toHaveLength(3);
  setSelection(canvasNodes().slice(0, 2), true);
  const before = canvasNodes().map((node) => node.position());
  // Alt is held for the press alone; that is enough for the whole drag to be one of copies.
  await mouse.withAlt(() => mouse.press(80, 80));
  await mouse.move(180, 130);
  await mouse.release(180, 130);
  await vi.waitFor(() => expect(nodes).toHaveLength(5));
  // The way of (100, 50) pixels is (200, 100) in the world. The originals stay, and the copies
  // land at (300, 200) and (500, 300).
  expect(canvasNodes().map((node) => node.position())).toEqual([...before, { x: 300, y: 200 }, { x: 500, y: 300 }]);
  expect(selected()).toEqual(nodes.slice(3).map(({ id }) => id));
  await undo();
  expect([nodes.length, historyDepth().undo]).toEqual([3, 0]);
});

test('copies in the hand are given up by whatever takes something away, and nothing else is taken', async () => {
  // Leaves one step in the history, so that Ctrl+Z has something it could wrongly take back.
  await drag([80, 80], [130, 80]);
  for (const keys of ['{Escape}', '{Delete}', '{Control>}z{/Control}']) {
    await mouse.withAlt(() => mouse.press(130, 80));
    await mouse.move(200, 80);
    await userEvent.keyboard(keys);
    await mouse.release(200, 80);
    // Copies that were made in spite of the key would have time to appear.
    await seen();
    expect([nodes.length, historyDepth(), place('under')], keys).toEqual([3, { undo: 1, redo: 0 }, { x: 200, y: 100 }]);
  }
});

test('a drag that is cut short leaves nothing half done', async () => {
  const moved = { x: 200, y: 100 };
  const start = { x: 100, y: 100 };
  // Each row has a name, what cuts the drag short, where the node must be then, and the number of
  // undo steps. Losing the focus keeps the way made so far; Delete ends the move as one step and
  // removes the node as a second.
  const cuts: [string, () => unknown, { x: number; y: number } | undefined, steps: number][] = [
    ['the window loses the focus', () => dispatchEvent(new Event('blur')), moved, 1],
    ['Escape', () => userEvent.keyboard('{Escape}'), start, 0],
    ['Ctrl+Z', () => userEvent.keyboard('{Control>}z{/Control}'), start, 0],
    ['Delete', () => userEvent.keyboard('{Delete}'), undefined, 2],
    ['another project', () => openProject('公寓'), start, 0],
  ];
  for (const [name, cut, at, steps] of cuts) {
    clearScene();
    put('under', 100, 100, '#c04020');
    open();
    await mouse.press(80, 80);
    await mouse.move(130, 80);
    await cut();
    // The pointer goes on after the cut, and the node must no longer follow it.
    await mouse.move(300, 300);
    await mouse.release(300, 300);
    await seen();
    expect([place('under'), historyDepth().undo], name).toEqual([at, steps]);
    // Nodes are hidden while their picture is dragged, so each way out has to show them again.
    expect(
      canvasNodes().every((node) => node.isVisible()),
      name,
    ).toBe(true);
    expect([mount().querySelector('.drag-copies'), transformer().visible()], name).toEqual([null, true]);
  }
});

test('a corner handle scales the node and keeps its aspect; Escape gives that up', async () => {
  await mouse.press(600, 400);
  await mouse.release(600, 400);
  const node = nodeById('apart');
  await seen();
  // The corner is pulled 52 pixels outwards: 256 instead of 204 pixels is a factor of about 1.25.
  await drag([448, 248], [396, 196]);
  expect(node?.scaleX()).toBeCloseTo(1.25, 1);
  expect(node?.scaleY()).toBeCloseTo(node?.scaleX() ?? 0, 9);
  expect([selected(), changes]).toEqual([['apart'], 1]);
  await undo();
  // Pulling at the upper left corner changes the place too, so both must come back.
  expect([node?.scale(), place('apart')]).toEqual([
    { x: 1, y: 1 },
    { x: 900, y: 500 },
  ]);

  await seen();
  await mouse.press(448, 248);
  await mouse.move(350, 150);
  await userEvent.keyboard('{Escape}');
  await mouse.release(350, 150);
  expect([node?.scale(), place('apart'), selected()]).toEqual([{ x: 1, y: 1 }, { x: 900, y: 500 }, ['apart']]);
});

test('a handle is caught from a little away, and none keeps a tiny picture from being dragged', async () => {
  await mouse.press(600, 400);
  await mouse.release(600, 400);
  const node = nodeById('apart');
  // Begins 12 pixels outside the corner and still takes the handle; the way is again 52 pixels.
  await drag([438, 238], [386, 186]);
  expect(node?.scaleX()).toBeCloseTo(1.25, 1);
  await undo();

  // A picture of 16 × 16 pixels, taken hold of near its corner.
  setView({ x: 0, y: 0, scale: 0.04 });
  // Read back from the view, so the sums below follow the scale that is really in use.
  const { scale } = view();
  await drag([900 * scale + 2, 500 * scale + 2], [900 * scale + 102, 500 * scale + 2]);
  expect([node?.scaleX(), Math.round(place('apart')?.x ?? 0)]).toEqual([1, 900 + 100 / scale]);
});

test('a picture never becomes so small that it cannot be enlarged again', async () => {
  await mouse.press(600, 400);
  await mouse.release(600, 400);
  const node = nodeById('apart');
  const width = () => 408 * (node?.scaleX() ?? 0);
  await mouse.press(656, 456);
  // Ends 5 pixels from the opposite corner, which would leave a width of about 10 in the world.
  // The limit has to stop it at 24 or more.
  for (const at of [560, 500, 470, 463, 459, 455]) await mouse.move(at, at - 200);
  await mouse.release(455, 255);
  expect(width()).toBeGreaterThanOrEqual(24);
  expect(width()).toBeLessThan(60);
  await seen();
  // The one handle that is left stands outside.
  const corner = [450 + width() / 2 + 8, 250 + width() / 2 + 8] as const;
  // 100 pixels outwards add about 200 to the width, if the handle can still be caught.
  await drag([...corner], [corner[0] + 100, corner[1] + 100]);
  expect(width()).toBeGreaterThan(200);
});
