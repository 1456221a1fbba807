/*
 * Draws edges with a real mouse between simple cards and checks which connections, messages, menus
 * and undo steps come of it. Results stand on the left with their output port at x = 150, takers
 * on the right with their input port at x = 500, each port at the height its card is named after.
 * At scale 1 these are also the screen positions, which is how the drags below find their ports.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../page/styles/index.css';
import { KIND_TRAITS } from '../../cards/kind-traits';
import { graphStore, newGraphStore } from '../../graph/open-graph';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { redo, undo } from '../../stage/history/history';
import { registerNodeKind } from '../../stage/node-kinds';
import { nodes } from '../../stage/node-list';
import { hideNode } from '../../stage/scene/hiding';
import { selection } from '../../stage/selection';
import { layers, stage } from '../../stage/stage';
import { putCard } from '../../stage/test-canvas';
import { mouse } from '../../stage/test-mouse';
import { setView } from '../../stage/view/view';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../test-nodes';
import { select, setSelection } from '../selection/selection';
import { registerDownstreamNodes } from './add-node-menus';

await page.viewport(800, 600);
const answers = openTestNodes();
// These kinds get just enough to be known to the canvas. Their cards come from `putCard`, so
// `build` throws if anything else tries to make one.
for (const type of ['variant', 'generator', 'param'] as const) {
  const build = () => {
    throw new Error('only put there by tests');
  };
  registerNodeKind({ ...KIND_TRAITS[type], type, build, write: ({ vdId: id }) => ({ id, type }) });
}

/** Results on the left, what can take them on the right, in rows at y = 100, 300 and 500. */
const left = (type: string, y: number) => putCard(`${type} ${y}`, 50, y - 50, 100, 100, type);
const right = (type: string, y: number) => putCard(`${type} ${y}`, 500, y - 50, 100, 100, type);

beforeEach(() => {
  // One test adds a panel straight to the document, which a fresh project need not know of.
  document.querySelector('.vd-node-panel')?.remove();
  openFreshProject();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
});

const edges = () => [...graphStore().edges.values()].map(({ from, to, port }) => `${from} → ${to} ${port}`);
const entries = () =>
  [...document.querySelectorAll('#ctxmenu:not(.hidden) .ctx-label')].map((each) => each.textContent);

/**
 * The move in between turns press and release into a real drag, and has the final height from the
 * start.
 */
async function drag(fromX: number, fromY: number, toX: number, toY: number): Promise<void> {
  await mouse.press(fromX, fromY);
  await mouse.move((fromX + toX) / 2, toY);
  await mouse.move(toX, toY);
  await mouse.release(toX, toY);
}

test('an edge is drawn from port to port, both ways, and taken back', async () => {
  left('variant', 100);
  const other = left('variant', 300);
  right('generator', 300);
  select(other);
  // Ends 8 pixels left of the port and 12 below it: near is enough. Only variant 100 is connected,
  // though variant 300 is the selected one, because the drag began at a port outside the
  // selection.
  await drag(150, 100, 492, 312);
  await drag(500, 300, 155, 290);
  expect(edges()).toEqual(['variant 100 → generator 300 structure', 'variant 300 → generator 300 structure']);
  expect([toasts(), selection()]).toEqual([['已连接', '已连接'], [other]]);
  await undo();
  expect(edges()).toHaveLength(1);
  // From far away, ports are small to press, but as easy to reach.
  setView({ x: 0, y: 0, scale: 0.1 });
  // Variant 300 now has its port at 15, 30 and the generator at 50, 30. The drop misses the latter
  // by 10 pixels across and 15 down and still connects.
  await drag(15, 30, 40, 45);
  expect(edges()).toHaveLength(2);
});

test('a click beside a port selects, and connects nothing, however near the neighbour is', async () => {
  const [photo, generator] = [
    putCard('photo', 0, 0, 612, 408, 'variant'),
    putCard('next', 652, 0, 612, 408, 'generator'),
  ];
  setView({ x: 100, y: 100, scale: 0.14 });
  // The right edge of the photo on the screen, about 185.7. The gap of 40 to its neighbour shrinks
  // to 5.6 pixels, so both ports lie closely side by side at a height of about 128.6.
  const edge = 100 + 612 * 0.14;
  await mouse.press(edge - 6, 120);
  await mouse.release(edge - 6, 121);
  expect([edges(), toasts(), selection()]).toEqual([[], [], [photo]]);
  await mouse.withShift(async () => {
    await mouse.press(edge + 40 * 0.14 + 6, 120);
    await mouse.release(edge + 40 * 0.14 + 6, 120);
  });
  expect([edges(), toasts(), selection()]).toEqual([[], [], [photo, generator]]);
  // A hand that shakes.
  await drag(edge - 6, 120, edge - 1, 122);
  expect(edges()).toEqual([]);
  // The same short way begun on the port itself does connect, so it is the starting point that
  // decides.
  await drag(edge, 128, edge + 40 * 0.14, 128);
  expect(edges()).toEqual(['photo → next structure']);
});

test('all that is selected is connected at once, as far as it fits', async () => {
  const results = [100, 300, 500].map((y) => left('variant', y));
  right('generator', 300);
  right('image', 500);
  setSelection([...results, putCard('param', 300, 20, 50, 50, 'param')], true);
  // The node whose port was pressed comes first, then the others in the order of the selection.
  // The param finds its own port, although the drop was at the same place for all.
  await drag(150, 300, 500, 300);
  expect(edges()).toEqual([
    'variant 300 → generator 300 structure',
    'variant 100 → generator 300 structure',
    'variant 500 → generator 300 structure',
    'param → generator 300 params',
  ]);
  // Four edges, but a single undo step.
  await undo();
  expect(edges()).toEqual([]);
  setSelection(results);
  // An image takes one source. The dragged variant gets it, and the other two are counted as
  // skipped in the last message.
  await drag(150, 100, 500, 500);
  expect(edges()).toEqual(['variant 100 → image 500 source']);
  expect(toasts()).toEqual(['已批量连接 4 条', '已撤销', '已连接 · 跳过 2 个不匹配节点']);
});

test('what is selected is connected by a menu and by keys, too', async () => {
  const results = [100, 300].map((y) => left('variant', y));
  const generator = right('generator', 300);
  // The generator is itself among the selected nodes, but gets no edge to itself.
  setSelection([generator, ...results], true);
  await userEvent.keyboard('{ContextMenu}');
  page.getByRole('menuitem', { name: '将所选节点连接到此' }).element().focus();
  await userEvent.keyboard('{Enter}');
  expect(edges()).toEqual(['variant 100 → generator 300 structure', 'variant 300 → generator 300 structure']);
});

test('whoever lets go at the wrong place is told where the edge can end, and nothing is left of it', async () => {
  left('variant', 100);
  right('generator', 100);
  right('param', 300);
  // The drops in turn: on the output of the generator, on its body, on the body of the variant
  // when coming from an input, back on the port where the drag began, and at last from the
  // generator's input to the output of the param, which connects.
  await drag(150, 100, 600, 100);
  await drag(150, 100, 550, 120);
  await drag(500, 100, 100, 120);
  await drag(150, 100, 150, 100);
  await drag(500, 100, 600, 300);
  expect(toasts()).toEqual([
    '请连接到目标节点的左侧输入端',
    '落点无效，请落在左侧输入端点',
    '落点无效，请落在右侧输出端点',
    '请连接到目标节点的左侧输入端',
    '已连接',
  ]);

  for (const giveUp of [() => userEvent.keyboard('{Escape}'), () => dispatchEvent(new Event('blur'))]) {
    await mouse.press(150, 100);
    await mouse.move(500, 100);
    // Waits until the drag has recognised the port, so that it is given up at the moment when
    // letting go would connect.
    await vi.waitFor(() => expect(stage().container().style.cursor).toBe('copy'));
    await giveUp();
    await mouse.release(500, 100);
    expect(stage().container().style.cursor).toBe('');
  }
  // The one edge is that of the fifth drag above. The line that follows the pointer is gone from
  // its layer as well.
  expect([edges().length, selection(), layers().marquee.children]).toEqual([1, [], []]);
});

test('pictures are connected in the input frames of a panel, where one takes the place of another', async () => {
  const [first, second] = [left('image', 100), left('image', 300)];
  const generator = right('generator', 300);
  hideNode(generator, 'panel');
  afterMutation();
  // In a window of 800 by 600 these insets put the panel at 500 to 600 across and 250 to 350 down.
  // The style frame is its upper half, which a drop at 270 hits, and the camera frame its lower
  // half, hit at 320.
  document.body.insertAdjacentHTML(
    'beforeend',
    `<div class="vd-node-panel" data-node-id="generator 300" style="position: fixed; inset: 250px 200px 250px 500px">
      <div data-input-port="style" style="height: 50px"></div><div data-camera-slot style="height: 50px"></div>
    </div>`,
  );
  const steps: string[][] = [edges()];
  const step = async (fromY: number, toY: number) => {
    await drag(150, fromY, 550, toY);
    steps.push(edges());
  };
  await step(100, 270);
  setSelection([first, second]);
  await step(300, 320);
  select();
  await step(300, 270);
  const cameras = ['image 300 → generator 300 structure', 'image 100 → generator 300 structure'];
  // The third step put image 300 in the place of image 100, and it stands first in the list as its
  // predecessor did. The cameras from the second step are untouched.
  expect(steps.at(-1)).toEqual(['image 300 → generator 300 style', ...cameras]);
  // Goes back through the recorded states, newest first, down to no edges at all. The replacement
  // counts as one step, so there is never a state with an empty style frame in between.
  for (const before of steps.slice(0, -1).toReversed()) {
    await undo();
    expect(edges()).toEqual(before);
  }
  await redo();
  expect(edges()).toEqual(steps[1]);
  expect(document.querySelector('.graph-drop-ready')).toBeNull();
});

test('an edge to nowhere offers what could follow', async () => {
  left('variant', 100);
  left('param', 300);
  // Has to come before the offer below is registered: that one answers for any source, and there
  // would be a menu here too.
  await drag(150, 300, 400, 300);
  expect([toasts(), entries()]).toEqual([['该输出端点当前没有可创建的下游节点'], []]);
  const run = vi.fn();
  registerDownstreamNodes((source: CanvasNode, at) => [
    { section: 'nodes', id: 'generator', label: '空间渲染', run: () => run(source.vdId, at) },
    { section: 'nodes', id: 'soft', label: '软装提取与选品', when: false, run },
  ]);
  await drag(150, 100, 400, 300);
  expect(entries()).not.toContain('软装提取与选品');
  await page.getByRole('menuitem', { name: '空间渲染' }).click();
  // The point is where the edge was let go, in world coordinates, which equal the screen at this
  // scale.
  expect(run).toHaveBeenCalledExactlyOnceWith('variant 100', { x: 400, y: 300 });
});

test('a picture from a file is made at the end of an edge and connected there, as one step', async () => {
  answers['dialog:chooseImages'] = async () => {
    const picture = await fetch(pictureURL(300, 200));
    return [new File([await picture.blob()], '客厅.png', { type: 'image/png' })];
  };
  const target = right('generator', 300);
  target.vdRoom = '客厅';
  await drag(500, 300, 400, 200);
  expect(entries().at(-1)).toBe('把画布已有节点拖到左侧端口即可连接');
  await page.getByRole('menuitem', { name: '图片输入' }).click();
  await vi.waitFor(() => expect(edges()).toHaveLength(1));
  const [, made] = nodes;
  expect([made?.sceneNode.vdRoom, made?.sceneNode.vdLabel]).toEqual(['客厅', '客厅']);
  // The import ends with this message, so the undo waits for it and does not cut in halfway.
  await vi.waitFor(() => expect(toasts()).toEqual(['图片已导入']));
  // Takes back the picture and its edge together; only the generator is left.
  await undo();
  expect([edges(), nodes.length]).toEqual([[], 1]);
});

test('a picture that cannot be connected stays, and the user is told', async () => {
  const target = right('image', 300);
  left('variant', 300);
  await drag(500, 300, 400, 200);
  // Fills the single source of the image, so the picture made next finds no port free.
  await drag(150, 300, 500, 300);
  expect([target.vdId, edges().length]).toEqual(['image 300', 1]);
  await drag(500, 300, 400, 200);
  await page.getByRole('menuitem', { name: '图片输入' }).click();
  await vi.waitFor(() => expect(toasts()).toContain('图片已导入，但连接失败：没有可用的输入端口'));
  // The target, the variant and the new picture, which is kept although its edge was refused.
  expect(nodes).toHaveLength(3);
});
