/*
 * Checks on a real page what pending places, failure cards and node badges show. Start-up runs
 * once; before each test a fresh project gets a single source card, from which the expected
 * positions and node counts follow. Places are read by their text in the page and by the
 * `position()` of the handle that `startPendingVisual` answers.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import '../../page/styles/index.css';
import { select } from '../../canvas/editing/selection/selection';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { clearScene } from '../../canvas/stage/clearing';
import { nodeById, nodes } from '../../canvas/stage/node-list';
import { nextFrame, putCard } from '../../canvas/stage/test-canvas';
import { findFreeNodePlacement } from '../../canvas/stage/view/free-place';
import { setView } from '../../canvas/stage/view/view';
import { hands } from '../../canvas/test-hands';
import { openFreshProject, openTestNodes } from '../../canvas/test-nodes';
import { runtimeStats } from '../../shell/runtime-stats';
import { clearGenBadge, setGenBadge } from '../failed/gen-badge';
import { startOrders } from '../start-orders';
import { startPendingVisual } from './pending-visuals';

await page.viewport(800, 600);
openTestNodes();
startOrders();

beforeEach(() => {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 0.5 });
  putCard('source', 0, 0, 200, 200);
  afterMutation();
});

const source = () => nodeById('source');
const shown = () => [...document.querySelectorAll('.pending-visual')].map(({ textContent }) => textContent);
const CARD = { width: 200, height: 200 };

test('each result has a place of its own, which nothing new takes, and comes where the user has moved it', () => {
  // Slots begin 60 right of the source and lie 240 apart: 0 + 200 + 60 = 260, then 500. This card
  // takes the second, so the second result moves on to 260, 240.
  putCard('in the way', 500, 0, 200, 200);
  afterMutation();
  const [first, second] = [0, 1].map((index) => startPendingVisual(source(), index, 2, index === 0, CARD));
  expect([first?.position(), second?.position()]).toEqual([
    { x: 260, y: 0 },
    { x: 260, y: 240 },
  ]);
  expect(shown()).toEqual(['生成中 · 第 1/2 张 · 已等待 0s', '排队中 · 第 2/2 张']);
  expect(runtimeStats()?.pending).toBe(2);
  expect(findFreeNodePlacement({ x: 260, y: 240 }, 200, 200)).not.toEqual({ x: 260, y: 240 });

  // At scale 0.5, a drag of 100 by 200 pixels is 200 by 400 on the canvas: 260, 0 becomes 460,
  // 400.
  hands.drag({ x: 180, y: 50 }, { x: 280, y: 250 });
  expect(first?.position()).toEqual({ x: 460, y: 400 });
  first?.stop();
  expect([shown(), first?.position()]).toEqual([['排队中 · 第 2/2 张'], { x: 460, y: 400 }]);
  clearScene();
  // Clearing has dropped the place from the set, so a late `activate` does nothing; its last
  // position is still answered.
  second?.activate();
  expect([shown(), second?.position(), runtimeStats()?.pending]).toEqual([[], { x: 260, y: 240 }, 0]);
});

test('what fails leaves a card in its place, unless nobody wants to know', async () => {
  const [told, given] = [0, 1].map((index) => startPendingVisual(source(), index, 2, true, CARD));
  await told?.fail('HTTP 504');
  await given?.fail('HTTP 504');
  // This failure costs nothing, so its card's id was kept and a later cancel still removes that
  // card.
  given?.cancel();
  expect(shown()).toEqual([]);
  const [card, ...others] = nodes.filter(({ type }) => type === 'error').map(({ sceneNode }) => sceneNode);
  expect([others, card?.position(), card?.size()]).toEqual([[], { x: 260, y: 0 }, CARD]);
  expect(card).toMatchObject({ vdError: 'HTTP 504', vdRawError: 'HTTP 504' });
  select(card ?? null);
  hands.press('Delete');
  expect(nodes.length).toBe(1);
});

test('on a slow disk, the user sees that the result is there', async () => {
  const visual = startPendingVisual(source(), 0, 1, true, CARD);
  visual.store();
  // `store` changes only the verb. The card is written again at the next one-second tick, so the
  // text is waited for and the seconds stay open.
  await vi.waitFor(() => expect(shown()).toEqual([expect.stringMatching(/^正在保存 · 第 1\/1 张 · 已等待 \d+s$/)]));
  visual.stop();
});

test('without a source there is nothing to be seen', async () => {
  const none = startPendingVisual(null);
  // The inert handle places no card: the one node counted is the source.
  await none.fail('x');
  expect([shown(), none.position(), nodes.length]).toEqual([[], { x: 0, y: 0 }, 1]);
});

test('a few words stand on one node at a time, and go with it', async () => {
  const words = () => [...document.querySelectorAll('.gen-badge')].map(({ textContent }) => textContent);
  setGenBadge(source() ?? null, '生成中 0/2…');
  setGenBadge(source() ?? null, '第 1/2 张', '#c96a5a');
  expect(words()).toEqual(['第 1/2 张']);
  select(source() ?? null);
  hands.press('Delete');
  await nextFrame();
  expect(words()).toEqual([]);
  clearGenBadge();
});
