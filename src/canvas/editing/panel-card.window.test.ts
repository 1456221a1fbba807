/*
 * Checks that a card hidden behind its panel stays hidden, and that the panel keeps to the card's
 * place while it is moved or resized by mouse. A plain element plays the panel: a callback of the
 * view copies the seen rectangle of the card to its style, and the tests read that style back a
 * frame later.
 */
import { beforeEach, expect, test } from 'vitest';
import type { CanvasNode } from '../stage/canvas-node';
import { undo } from '../stage/history/history';
import { nodesInHand, seenRect } from '../stage/scene/hand';
import { hideNode } from '../stage/scene/hiding';
import { transformer } from '../stage/stage';
import { putCard } from '../stage/test-canvas';
import { mouse } from '../stage/test-mouse';
import { panelsWorld } from '../stage/view/panels-world';
import { followView, setView } from '../stage/view/view';
import { hands } from '../test-hands';
import { openFreshProject, openTestNodes } from '../test-nodes';
import { setSelection } from './selection/selection';

openTestNodes();

/** Stands in for a panel: an element of the page over a node. */
const panel = document.createElement('div');
// The card is looked up at the time of the call, so the one callback serves the new card of each
// test.
followView('frame', () => {
  const { x, y, width, height } = seenRect(behindPanel);
  Object.assign(panel.style, { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px` });
});

let plain: CanvasNode;
let behindPanel: CanvasNode;

beforeEach(() => {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 1 });
  plain = putCard('plain', 100, 100);
  behindPanel = putCard('behind panel', 300, 100);
  hideNode(behindPanel, 'panel');
  panelsWorld().append(panel);
});

/** The panel as the next frame shows it. */
async function shownPanel(): Promise<number[]> {
  // The style is written in a frame, so reading it without this wait could give the place before
  // the last move.
  await new Promise(requestAnimationFrame);
  const { left, top, width, height } = panel.style;
  return [left, top, width, height].map((length) => Math.round(Number.parseFloat(length)));
}

test('a card behind its panel stays there when it is dragged along, deleted and brought back', async () => {
  // A card counts as seen only if it is on the stage and visible, so deleted and hidden cards both
  // give false.
  const seen = () => [plain, behindPanel].map((node) => !!node.getStage() && node.visible());
  setSelection([plain, behindPanel]);
  await mouse.press(150, 150);
  await mouse.move(250, 150);
  // During the drag even the plain card is not visible itself. The release must bring back that
  // one alone.
  expect(seen()).toEqual([false, false]);
  await mouse.release(250, 150);
  expect([...seen(), behindPanel.x()]).toEqual([true, false, 400]);
  hands.press('Delete');
  expect(seen()).toEqual([false, false]);
  await undo();
  expect(seen()).toEqual([true, false]);
});

test('a panel is in every frame where its card is seen', async () => {
  setSelection([plain, behindPanel]);
  expect(await shownPanel()).toEqual([300, 100, 100, 100]);
  await mouse.press(150, 150);
  await mouse.move(160, 170);
  expect(await shownPanel()).toEqual([310, 120, 100, 100]);
  await mouse.move(200, 170);
  // The pointer has gone from 150, 150 to 200, 170, so the panel is at 300 + 50 and 100 + 20. The
  // card's own x stays 300 until the release.
  expect([await shownPanel(), behindPanel.x()]).toEqual([[350, 120, 100, 100], 300]);
  await mouse.release(200, 170);
  expect(await shownPanel()).toEqual([350, 120, 100, 100]);
  await undo();
  expect(await shownPanel()).toEqual([300, 100, 100, 100]);

  transformer().nodes([behindPanel]);
  // This is the lower right corner of the card, 300 + 100 and 100 + 100. Pulling it by 50 both
  // ways gives 150 by 150.
  await mouse.press(400, 200);
  await mouse.move(450, 250);
  expect([await shownPanel(), nodesInHand().has(behindPanel)]).toEqual([[300, 100, 150, 150], true]);
  await mouse.release(450, 250);
  expect(nodesInHand().size).toBe(0);
});
