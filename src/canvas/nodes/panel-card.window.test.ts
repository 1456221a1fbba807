/*
 * Follows two cards, one hidden behind a panel, through a drag, a deletion and an undo. A node
 * kind made for the test records in `badges` what the canvas tells the attachments, so a card and
 * its badge can be compared at every stage.
 */
import { beforeEach, expect, test } from 'vitest';
import { undo } from '../engine/history/history';
import { type Attachment, type CanvasNode, registerNodeKind } from '../engine/node-kinds';
import { hide } from '../engine/scene/hiding';
import { putCard } from '../engine/test-canvas';
import { mouse } from '../engine/test-mouse';
import { setView } from '../engine/view/view';
import { setSelection } from './selection/selection';
import { hands } from './test-hands';
import { openFreshProject, openTestNodes } from './test-nodes';

openTestNodes();

/** Whether the badge that each card has on the page can be seen. */
const badges: Record<string, boolean> = {};

registerNodeKind({
  type: 'card',
  build: ({ id }) => putCard(id),
  write: ({ vdId: id, vdType: type }) => ({ id, type }),
  attachments: ({ vdId }): Attachment[] => [{ visible: (isVisible) => (badges[vdId] = isVisible), destroy() {} }],
});

let plain: CanvasNode;
let behindPanel: CanvasNode;

beforeEach(() => {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 1 });
  plain = putCard('plain', 100, 100);
  behindPanel = putCard('behind panel', 300, 100);
  hide(behindPanel, 'panel');
});

test('a card behind its panel stays there when it is dragged along, deleted and brought back', async () => {
  // In this order: the plain card, its badge, the card behind the panel, its badge.
  const seen = () => [plain.visible(), badges.plain, behindPanel.visible(), badges['behind panel']];
  setSelection([plain, behindPanel]);
  await mouse.press(150, 150);
  await mouse.move(250, 150);
  // What stands on the page beside a card in the hand stays there.
  expect(seen()).toEqual([false, true, false, false]);
  await mouse.release(250, 150);
  // The hidden card moves with the selection although it is not seen: 300 plus the 100 of the drag
  // is 400.
  expect([...seen(), behindPanel.x()]).toEqual([true, true, false, false, 400]);
  hands.press('Delete');
  expect(seen()).toEqual([false, false, false, false]);
  await undo();
  // Undo brings both nodes back, but the one behind the panel must not become visible by it.
  expect(seen()).toEqual([true, true, false, false]);
});
