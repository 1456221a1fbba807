/*
 * Real mouse and keyboard input is played on a canvas in the browser, and the outcome is read back
 * from the graph, the edge marks, the status line and the toasts. The tests share one page, so the
 * pointer, project, graph and view are put back before each of them. With the view at the origin
 * and a scale of 1, the numbers given to the mouse are world coordinates too.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../page/styles/index.css';
import { markedEdges } from '../../graph/edges/edge-marks';
import { edgeHitAtWorldPoint } from '../../graph/edges/edges-on-canvas';
import { connect, graphStore, newGraphStore } from '../../graph/open-graph';
import { undo } from '../../stage/history/history';
import { selection } from '../../stage/selection';
import { layers, stage } from '../../stage/stage';
import { nextFrame, putCard } from '../../stage/test-canvas';
import { mouse } from '../../stage/test-mouse';
import { setView } from '../../stage/view/view';
import { openFreshProject, openTestNodes, toasts } from '../../test-nodes';
import { select } from '../selection/selection';
import { selectedEdges } from './edge-selection';

await page.viewport(800, 600);
openTestNodes();
document.body.insertAdjacentHTML('beforeend', '<span id="st-sel"></span>');

/** Three pictures on the left are connected to those on their right, by level lines at y = 100, 300 and 500. */
beforeEach(async () => {
  // The pointer rests between the lines at 100 and 300, so that no edge is hovered when a test
  // begins.
  await mouse.move(400, 200);
  openFreshProject();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
  for (const y of [100, 300, 500]) {
    // Only the left picture gets a label; the right one shows what the status line says without
    // one.
    putCard(`from ${y}`, 50, y - 50, 100, 100, 'image').vdLabel = '照片';
    putCard(`to ${y}`, 600, y - 50, 100, 100, 'image');
    connect({ id: `${y}`, from: `from ${y}`, to: `to ${y}`, role: 'source' });
  }
  layers().main.draw();
});

const edges = () => [...graphStore().edges.keys()].join(' ');
const button = () => document.querySelector('#edge-disconnect-btn:not(.hidden)');
const status = () => document.getElementById('st-sel')?.textContent;

async function click(x: number, y: number): Promise<void> {
  await mouse.press(x, y);
  await mouse.release(x, y);
}

/**
 * The edge is looked for in an animation frame, so without this wait a test would read the state
 * from before the move.
 */
async function hover(x: number, y: number): Promise<void> {
  await mouse.move(x, y);
  await nextFrame();
}

test('a press selects an edge, and Delete disconnects it; undone, it is there again in its place, and selected', async () => {
  const before = graphStore().serialize();
  // The node is selected first to show that pressing an edge takes the selection away from nodes.
  select(putCard('other', 300, 400));
  await click(400, 305);
  expect([selectedEdges(), selection(), status()]).toEqual([
    ['300'],
    [],
    '已选中连线 · 照片 · 100×100 → 图片 · 100×100 · Delete 断开',
  ]);
  await userEvent.keyboard('{Delete}');
  expect([edges(), status(), toasts()]).toEqual(['100 500', '就绪', ['已断开连线']]);
  await undo();
  // The serialized graph is compared as a whole, so an edge that came back at another place among
  // the others would fail here.
  expect([graphStore().serialize(), selectedEdges()]).toEqual([before, ['300']]);
  await userEvent.keyboard('{Escape}');
  expect([selectedEdges(), edges()]).toEqual([[], '100 300 500']);
});

test('a marquee selects edges and nodes; the edges are deleted first', async () => {
  const frame = async (fromX: number, fromY: number, toX: number, toY: number) => {
    await mouse.press(fromX, fromY);
    await mouse.move(toX, toY);
    await mouse.release(toX, toY);
  };
  // This frame spans x 400 to 450 and y 30 to 400: it crosses the lines at 100 and 300 and touches
  // no picture.
  await frame(450, 400, 400, 30);
  expect([selectedEdges(), selection().length]).toEqual([['100', '300'], 0]);
  // With Ctrl the line at 500 is added to the two; the frame after it, without Ctrl, starts anew.
  await mouse.withCtrl(() => frame(450, 590, 400, 450));
  expect(selectedEdges()).toEqual(['100', '300', '500']);
  await frame(10, 10, 790, 200);
  expect([selectedEdges(), selection().length]).toEqual([['100'], 2]);
  expect(status()).toBe('已选中 1 条连线 · 2 个节点 · Delete 断开连线');
  expect(toasts().at(-1)).toBe('已框选 1 条连线 和 2 个节点 · 按 Delete 断开连线');
  await userEvent.keyboard('{Delete}');
  expect([edges(), selection().length]).toEqual(['300 500', 2]);
  await userEvent.keyboard('{Delete}');
  expect(selection()).toEqual([]);
});

test('the edge under the pointer offers to be disconnected; over a card or a port nothing does', async () => {
  const cursor = () => stage().container().style.cursor;
  await hover(400, 304);
  expect([[...markedEdges('hovered')], cursor()]).toEqual([['300'], 'pointer']);
  const at = button()?.getBoundingClientRect();
  // The button's middle is 24 pixels above the line, at 300 - 24 = 276; being 22 wide, it begins
  // at 400 - 11 = 389 and 276 - 11 = 265.
  expect([at?.width, at?.x, at?.y]).toEqual([22, expect.closeTo(389, 0), expect.closeTo(265, 0)]);
  // The button waits for as long as the pointer is on it.
  await hover(400, 276);
  // 300 ms outlast the 220 after which the button would hide, had the pointer not been on it.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(button()).not.toBeNull();
  await click(400, 276);
  expect([edges(), button(), toasts()]).toEqual(['100 500', null, ['已断开连线']]);

  await hover(400, 104);
  // Near a port the edge is left at once, without the delay.
  await hover(158, 104);
  expect([markedEdges('hovered').size, button(), cursor()]).toEqual([0, null, 'crosshair']);
  // Time stands still while the pointer leaves: a busy machine would take too long for it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Only the timeouts are faked, so that hovering still gets its animation frame.
  await hover(400, 104);
  await hover(400, 200);
  expect(button()).not.toBeNull();
  vi.advanceTimersByTime(220);
  vi.useRealTimers();
  expect([button(), markedEdges('hovered').size]).toEqual([null, 0]);
  putCard('over it', 350, 50).moveToTop();
  await hover(400, 104);
  expect([button(), cursor()]).toEqual([null, '']);
});

test('however often the pointer moves, the edge under it is looked for once a frame', async () => {
  // The search for an edge goes through the values of the edge map; calls on other maps are
  // filtered out by their this.
  const asked = vi.spyOn(Map.prototype, 'values');
  const move = () =>
    stage().content.dispatchEvent(new MouseEvent('mousemove', { clientX: 400, clientY: 304, bubbles: true }));
  const count = async (moves: number) => {
    await nextFrame();
    asked.mockClear();
    for (let each = 0; each < moves; each += 1) move();
    await nextFrame();
    return asked.mock.contexts.filter((map) => map === graphStore().edges).length;
  };
  // The first one also draws it.
  await count(1);
  const once = await count(1);
  // The check for more than zero keeps the comparison from passing when no search was seen at all.
  expect([once > 0, await count(50)]).toEqual([true, once]);
  asked.mockRestore();
});

test('a line drawn with Alt and the right button disconnects all that it crosses, however fast', async () => {
  const before = graphStore().serialize();
  await mouse.withAlt(async () => {
    await mouse.press(300, 250, 'right');
    // The pointer crosses both lines again and again, yet each edge is marked once.
    for (const y of [550, 200, 560]) await mouse.move(400, y);
    await nextFrame();
    expect([...markedEdges('cut')]).toEqual(['300', '500']);
    await mouse.release(400, 560);
  });
  expect([edges(), toasts()]).toEqual(['100', ['已用切割工具断开 2 条连线']]);
  expect(document.querySelector('#ctxmenu:not(.hidden)')).toBeNull();
  await undo();
  expect([graphStore().serialize(), selectedEdges()]).toEqual([before, []]);

  await mouse.withAlt(async () => {
    await mouse.press(300, 250, 'right');
    await mouse.move(400, 350);
    // Losing the focus drops the cut, so the release after it finds none to finish.
    dispatchEvent(new Event('blur'));
    await mouse.release(400, 350);
  });
  expect([edges(), markedEdges('cut').size, edgeHitAtWorldPoint(400, 300)?.id]).toEqual(['100 300 500', 0, '300']);
  await mouse.press(400, 200, 'right');
  await mouse.release(400, 200);
  expect(document.querySelector('#ctxmenu:not(.hidden)')).not.toBeNull();
});
