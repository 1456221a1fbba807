/*
 * Drives the selection on a real stage, by mouse and keys or by calling its functions, and reads
 * back the order of the ids, the stacking, the handles, the toasts, the outlines and the pixels of
 * the glow. The stage is shared: before each test it is cleared and gets the same four pictures,
 * and its view is set to half size. Mouse positions are therefore half of the scene's coordinates
 * until a test sets another view. Kinds that a test registers are not taken back here.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { setTheme } from '../../../shell/theme';
import { KIND_TRAITS } from '../../cards/kind-traits';
import { createImageNode } from '../../kinds/image/image-node';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { clearScene } from '../../stage/clearing';
import { undo } from '../../stage/history/history';
import { placeholderPicture } from '../../stage/media/pictures';
import { registerNodeKind } from '../../stage/node-kinds';
import { canvasNodes, nodeIndex } from '../../stage/node-list';
import { selection } from '../../stage/selection';
import { layers, mount, transformer } from '../../stage/stage';
import { currentRoom } from '../../stage/state-sections';
import { nextFrame, putCard } from '../../stage/test-canvas';
import { mouse } from '../../stage/test-mouse';
import { rafSync, setView, view } from '../../stage/view/view';
import { openTestNodes, toasts } from '../../test-nodes';
import { isSecondPrimaryClick } from './picking';
import { swapCompareSelection } from './selected-media';
import { select, setSelection } from './selection';

openTestNodes();
// The positions in the tests count on this size: the middle of the view is at 400, and a pointer
// at 620 is below it.
await page.viewport(800, 600);

/**
 * Half as large on the screen, a picture is 204 pixels wide and high there: `over` lies over `under`, `right` beside
 * them, `low` below.
 */
beforeEach(() => {
  clearScene();
  document.getElementById('toasts')?.replaceChildren();
  setView({ x: 0, y: 0, scale: 0.5 });
  // Created in another order than the reading order `under`, `over`, `right`, `low`, so that a
  // test can tell the two apart.
  put('low', 900, 700);
  put('right', 900, 120);
  put('under', 100, 100);
  put('over', 300, 110);
  open();
});

function put(id: string, x: number, y: number, fields = {}): CanvasNode {
  return createImageNode({ id, type: 'image', x, y, ...fields }, placeholderPicture());
}

function open(): void {
  afterMutation();
  // What is under the pointer is known once it is drawn.
  layers().main.draw();
}

const selected = () => selection().map(({ vdId }) => vdId);
/**
 * From the lowest to the topmost, so the last one lies in front.
 */
const drawn = () => canvasNodes().sort((one, other) => one.zIndex() - other.zIndex());

function node(id: string): CanvasNode {
  const entry = nodeIndex.get(id);
  if (!entry) throw new Error(`no node ${id}`);
  return entry.sceneNode;
}

async function click(x: number, y: number): Promise<void> {
  await mouse.press(x, y);
  await mouse.release(x, y);
}

async function drag(from: [number, number], to: [number, number]): Promise<void> {
  await mouse.press(...from);
  await mouse.move((from[0] + to[0]) / 2, to[1]);
  await mouse.move(...to);
  await mouse.release(...to);
}

test('a click selects one picture and brings it to the front, Ctrl adds and removes, a click beside them clears', async () => {
  // A set, because the same selection may be announced more than once, by the press and again by
  // the click.
  const told = new Set<string>();
  addEventListener('vd-selection-changed', ({ detail }) => told.add(detail.ids.join(' ')));
  await click(80, 80);
  expect(drawn().at(-1)?.vdId).toBe('under');
  await mouse.withCtrl(() => click(550, 150));
  await mouse.withCtrl(() => click(80, 80));
  // This is 800, 1000 in the scene, left of `low`, where there is only the stage: with Ctrl held,
  // a click there keeps the selection.
  await mouse.withCtrl(() => click(400, 500));
  expect(selected()).toEqual(['right']);
  await click(400, 500);
  expect([...told]).toEqual(['under', 'under right', 'right', '']);
});

test('a second click opens a node whose kind can be opened, however it was selected', async () => {
  const open = vi.fn();
  registerNodeKind({
    type: 'card',
    build: () => putCard('card'),
    write: ({ vdId: id }) => ({ id, type: 'card' }),
    open,
  });
  putCard('card', 1400, 100, 100, 100);
  layers().main.draw();
  // The clock stands still, so that however slow the test runs, the clicks on the card are close
  // enough to be a pair.
  const clock = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(1000);
  await click(720, 70);
  await mouse.withCtrl(() => click(80, 80));
  expect([selected(), open.mock.calls.length]).toEqual([['card', 'under'], 0]);
  // The click with Ctrl was not remembered, so this one still follows the first on the card. It
  // opens the card instead of selecting it alone, and forgets the pair: the click after it is a
  // first one again.
  await click(720, 70);
  expect([selected(), open.mock.calls.length]).toEqual([['card', 'under'], 1]);
  await click(720, 70);
  expect([selected(), open.mock.calls.length]).toEqual([['card'], 1]);

  clock.mockRestore();

  // 10,699 comes 699 milliseconds after the first click and makes a pair, which is then forgotten,
  // so 10,700 begins anew. 11,400 is exactly 700 later, which is too late, but it counts as a
  // first click for 12,099.
  const clicks = [10_000, 10_699, 10_700, 11_400, 12_099].map((timeStamp) =>
    isSecondPrimaryClick(node('under'), { ctrlKey: false, metaKey: false, shiftKey: false, timeStamp }),
  );
  expect(clicks).toEqual([false, true, false, false, true]);
});

test('a marquee to the right takes what it encloses, one to the left what it touches; Ctrl adds', async () => {
  // Each case goes on from the selection that the one before has left. The first frame reaches to
  // 600 in the scene, and `over` sticks out of it, ending at 708. The toast counts what the frame
  // has caught, not the whole selection: 1 in the third case, though three are selected then. The
  // last two frames end left of `low` and catch nothing, which clears the selection only without
  // Ctrl.
  const cases: [from: [number, number], to: [number, number], ctrl: boolean, selected: string[], told: string[]][] = [
    [[20, 20], [300, 300], false, ['under'], ['已框选 1 个对象 · 完整框选']],
    [[380, 300], [20, 20], false, ['under', 'over'], ['已框选 2 个对象 · 碰到即选']],
    [[430, 20], [700, 290], true, ['under', 'over', 'right'], ['已框选 1 个对象 · 完整框选']],
    [[380, 400], [420, 450], true, ['under', 'over', 'right'], []],
    [[380, 400], [420, 450], false, [], []],
  ];
  for (const [from, to, ctrl, caught, told] of cases) {
    const run = () => drag(from, to);
    await (ctrl ? mouse.withCtrl(run) : run());
    expect([selected(), toasts()], `${from} to ${to}`).toEqual([caught, told]);
    document.getElementById('toasts')?.replaceChildren();
  }
  expect(layers().marquee.children).toEqual([]);

  registerNodeKind({
    ...KIND_TRAITS.error,
    type: 'error',
    build: () => putCard('built'),
    write: ({ vdId: id }) => ({ id, type: 'error' }),
    words: { describe: () => ({ short: '失败' }), framed: '失败占位框 · 按 Delete 清除' },
  });
  // On the screen they begin at 10 and 80 and are 50 wide, so the frame from 5 to 140 encloses
  // both. The toast then ends with the `framed` words of their kind.
  for (const x of [20, 160]) putCard(`failed ${x}`, x, 1000, 100, 100, 'error');
  await drag([5, 490], [140, 560]);
  expect(toasts()).toEqual(['已框选 2 个失败占位框 · 按 Delete 清除']);

  // Half a pixel may stick out, more may not.
  setView({ x: 0.5, y: 0, scale: 0.5 });
  // `under` now ends at 254.5 on the screen: half a pixel beyond this frame, one and a half beyond
  // the next.
  await drag([20, 20], [254, 300]);
  expect(selected()).toEqual(['under']);
  await drag([20, 20], [253, 300]);
  expect(selected()).toEqual([]);
});

test('a marquee that the pointer or the window leaves, or that Escape ends, selects nothing; the next click is a click', async () => {
  select(node('low'));
  // The first end takes the pointer below the view, which is 600 high.
  const ends: (() => unknown)[] = [
    () => mouse.move(790, 620),
    () => dispatchEvent(new Event('blur')),
    () => userEvent.keyboard('{Escape}'),
  ];
  for (const end of ends) {
    await mouse.press(20, 20);
    await mouse.move(600, 400);
    expect(layers().marquee.children.length).toBe(1);
    await end();
    expect(layers().marquee.children.length).toBe(0);
    // The button is let go only after the marquee has ended. The frame enclosed `under` and
    // `over`, so they would replace `low` if it still counted.
    await mouse.release(600, 400);
    expect(selected()).toEqual(['low']);
  }
  await click(80, 80);
  expect(selected()).toEqual(['under']);
});

test('Ctrl+A selects in reading order and leaves a collage as it lies; Escape clears', async () => {
  const before = drawn();
  await userEvent.keyboard('{Control>}a{/Control}');
  // The tops at 100, 110 and 120 differ by less than 0.45 of the height of 408, so these three are
  // one row, read from the left; `low` at 700 begins the next.
  expect(selected()).toEqual(['under', 'over', 'right', 'low']);
  // All four are raised, but sorted by their place in the stack, so none passes another.
  expect(drawn()).toEqual(before);
  expect(transformer().nodes().length).toBe(4);
  await userEvent.keyboard('{Escape}');
  expect([selected(), transformer().nodes()]).toEqual([[], []]);
});

test('pictures in columns that begin on one line are read from the left, whatever their heights are', () => {
  clearScene();
  const heights = [200, 560 / 3, 150, 150];
  const cards = heights.map((height, place) => {
    const [x, y] = [100 + 300 * (place % 2), place < 2 ? 100 : 400];
    return putCard(`${place + 1}`, x, y, 200, height);
  });
  // All are 200 wide and have two left edges among four boxes, so they count as columns. Then the
  // rounded tops decide, and where these are equal, the left edge; the heights play no part.
  setSelection(cards);
  expect(selected()).toEqual(['1', '2', '3', '4']);
});

test('more than fifty nodes get no handles, and each only once', () => {
  // With the four pictures that are there already, this makes 51. Without the first they are 50,
  // the most that get handles, and handing them over twice must not count them twice.
  for (let count = 0; count < 47; count += 1) put(`more ${count}`, 3000 + count, 0);
  const all = canvasNodes();
  setSelection([...all.slice(1), ...all.slice(1)], true);
  expect([selection().length, transformer().nodes().length]).toEqual([50, 50]);
  setSelection(all, true);
  expect([selection().length, transformer().nodes().length]).toEqual([51, 0]);
});

test('two selected pictures can change their parts, and nothing else can', () => {
  setSelection([node('under'), node('over')], true);
  swapCompareSelection();
  expect([selected(), toasts()]).toEqual([['over', 'under'], ['已交换 1↔2 · 当前第 1 张为参考，第 2 张为生成']]);
  for (const others of [['low'], ['low', 'over', 'under'], ['low', 'card']]) {
    if (others.includes('card')) putCard('card');
    afterMutation();
    setSelection(others.map(node), true);
    swapCompareSelection();
    // The refused swap leaves the nodes in the order given. Toasts of earlier rounds may still be
    // there, so only the last is read.
    expect([selected(), toasts().at(-1)]).toEqual([others, '先选两张图片，再交换参考 / 生成顺序']);
  }
});

test('of a picture and its result, the picture is the reference wherever the two lie', () => {
  put('made', -900, 0, { generationContext: { sourceNodeId: 'under' } });
  afterMutation();
  // `made` lies further left in the same row and would come first in reading order; its
  // `sourceNodeId` puts `under` before it.
  setSelection([node('made'), node('under')]);
  expect(selected()).toEqual(['under', 'made']);
  // The swap keeps the order it is given, so the rule that puts the source first does not undo it.
  swapCompareSelection();
  expect(selected()).toEqual(['made', 'under']);
});

test('the room of the only selected node is the one that is worked in', () => {
  const [kitchen, bedroom] = [put('kitchen', 0, 0, { room: '厨房' }), put('bedroom', 900, 0, { room: '主卧' })];
  select(kitchen);
  expect(currentRoom()).toBe('厨房');
  // With two nodes selected, and then with none, the room stays what the last single selection
  // made it.
  setSelection([bedroom, kitchen]);
  select();
  expect(currentRoom()).toBe('厨房');
  // What is made of a picture without a room is not of the kitchen.
  select(put('plan', 1800, 0));
  expect(currentRoom()).toBe('');
});

test('Shift+F shows the selected node large, and everything while nothing is selected', async () => {
  select(node('right'));
  await userEvent.keyboard('{Shift>}f{/Shift}');
  // The middle of the picture in the middle of the view.
  expect([view().scale > 0.5, Math.round(view().x + 1104 * view().scale)]).toEqual([true, 400]);
  select();
  await userEvent.keyboard('{Shift>}f{/Shift}');
  // Together the pictures reach from 100 to 1308 in the scene, and the middle of that is 704.
  expect(Math.round(view().x + 704 * view().scale)).toBe(400);
});

test('the outline tells what is selected and, otherwise, what has been upscaled', () => {
  const upscaled = put('upscaled', 0, 2000, {
    upscale: { sourceWidth: 10, sourceHeight: 10, targetWidth: 20, targetHeight: 20 },
  });
  const outline = ({ attrs }: CanvasNode) => [attrs.stroke, attrs.strokeWidth];
  const line = outline(node('low'));
  expect([line[1], outline(upscaled)]).toEqual([2, ['#83A0B2', 2.5]]);
  // Being selected goes before the mark of an upscaled picture, so both get the same outline of 4;
  // afterwards each must find its own again.
  setSelection([upscaled, node('low')]);
  expect([outline(upscaled), outline(node('low'))]).toEqual([
    ['#83A0B2', 4],
    ['#83A0B2', 4],
  ]);
  select();
  expect([outline(upscaled), outline(node('low'))]).toEqual([['#83A0B2', 2.5], line]);
  select(node('low'));
  document.documentElement.style.setProperty('--line', 'ivory');
  // A change of theme restyles every node, not just those whose selection changed. `right` takes
  // the new colour, while the selected `low` keeps that of the selection.
  setTheme('light');
  expect(['low', 'right'].map((id) => outline(node(id))[0])).toEqual(['#83A0B2', 'ivory']);
  document.documentElement.style.removeProperty('--line');
});

/** How strong the glow is at some points of the stage, in percent. */
async function glow(...points: [x: number, y: number][]): Promise<number[]> {
  // Two frames, so that a glow put off to the next one is drawn before its pixels are read.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  const canvas = mount().querySelector<HTMLCanvasElement>('.selection-glow');
  // Without a canvas, or with one that has no width, each point counts as 0.
  const context = canvas?.width ? canvas.getContext('2d') : null;
  return points.map(([x, y]) => Math.round((context?.getImageData(x, y, 1, 1).data[3] ?? 0) / 2.55));
}

test('the glow is around the selected pictures, on none of them, and goes with them', async () => {
  // Four pixels beside the picture, whose left edge is at 50 on the screen.
  const leftOfUnder: [number, number] = [46, 150];
  // In the lower and in the upper picture, left and right of both, and far to the right.
  const points: [number, number][] = [[140, 150], [256, 150], leftOfUnder, [358, 150], [446, 150]];
  expect(await glow(...points)).toEqual([0, 0, 0, 0, 0]);
  setSelection([node('under'), node('over')]);
  const [, , strong = 0, right] = await glow(...points);
  expect(strong).toBeGreaterThan(25);
  expect(await glow(...points)).toEqual([0, 0, strong, right, 0]);

  // As wide on the screen in a view ten times as far, with an outline that can still be seen.
  setView({ x: 0, y: 0, scale: 0.05 });
  // At this scale the two pictures reach from 5 to 35.4 on the screen: 42 is a little to the right
  // of them, and 4 is the pixel just outside their left edge, where the outline is.
  const [far = 0, outline] = await glow([42, 15], [4, 15]);
  expect([far > 5, outline]).toEqual([true, 100]);
  setView({ x: 0, y: 0, scale: 0.5 });

  await userEvent.keyboard('{Delete}');
  expect(await glow(...points)).toEqual([0, 0, 0, 0, 0]);
  // Undoing brings the pictures back, but no glow around them.
  await undo();
  expect(await glow(...points)).toEqual([0, 0, 0, 0, 0]);

  put('fifth', 2000, 0);
  setSelection(canvasNodes());
  const [weak = 0] = await glow(leftOfUnder);
  // Around five pictures the glow at this point is about half as strong as it was around two.
  expect(weak / strong).toBeCloseTo(0.5, 1);
});

test('the glow around hundreds goes with them, whichever way they are moved', async () => {
  // One more than the 200 up to which the glow is drawn at once, so it comes later and has to be
  // waited for.
  const many = Array.from({ length: 201 }, (_, place) => put(`${place}`, 400, 400));
  setSelection(many);
  await nextFrame();
  const place = () => {
    const { left = '', top = '' } = mount().querySelector<HTMLElement>('.selection-glow')?.style ?? {};
    return [left, top].map(Number.parseFloat);
  };
  await vi.waitFor(() => expect(place()[0]).toBeGreaterThan(0));
  const [left = 0, top = 0] = place();
  // The nodes are moved directly, without a word to the selection: the next frame has to notice
  // it. In the scene it is 60 and -20, on the screen half of that.
  for (const node of many) node.move({ x: 60, y: -20 });
  rafSync();
  await nextFrame();
  expect(place()).toEqual([left + 30, top - 10]);
});

test('the glow goes with a picture that is larger than the view, and by less than a pixel', async () => {
  setView({ x: 0, y: 0, scale: 2 });
  const large = put('large', 10, 10);
  setSelection([large]);
  const moved = async (x: number) => {
    large.x(x);
    rafSync();
    const [strength = 0] = await glow([20, 200]);
    return strength;
  };
  // At double size the left edge is at 20 on the screen, so the point read is the first pixel
  // inside the picture. With the picture at 20 the edge is at 40, and the same point lies in the
  // glow.
  expect(await moved(10)).toBe(0);
  expect(await moved(20)).toBeGreaterThan(5);
  // The edge is at 20.8 and at 20.2, so 0.8 and 0.2 of the pixel lie outside the picture. A glow
  // that moved by whole pixels could not show this difference.
  expect(await moved(10.4)).toBeGreaterThan(2 * (await moved(10.1)));
});
