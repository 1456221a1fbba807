/*
 * Checks how lines between a picture and three results made from it are hidden and shown: those of
 * one picture, those of a deleted source, and all at once. Hiding a picture's lines changes the
 * list of links and can be undone. Hiding all of them leaves that list as it is, so there the
 * pixels of the canvas are read instead.
 */
import { beforeEach, expect, test } from 'vitest';
import { setLineStyle } from '../../../shell/settings/line-style';
import { linksOnCanvas } from '../../graph/edges/links-on-canvas';
import { SOURCE_LINK } from '../../graph/lineage/lineage-links';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { redo, undo } from '../../stage/history/history';
import { canvasMenu, nodeMenu } from '../../stage/menu/menu-offers';
import { registerNodeKind } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';
import { layers } from '../../stage/stage';
import { putCard } from '../../stage/test-canvas';
import { setView } from '../../stage/view/view';
import { hands } from '../../test-hands';
import { openFreshProject, openTestNodes, toasts } from '../../test-nodes';
import { select, setSelection } from '../selection/selection';

openTestNodes();
registerNodeKind({
  type: 'result',
  build: ({ id }) => putCard(id),
  write: ({ vdId: id, vdType: type }) => ({ id, type }),
  graph: SOURCE_LINK,
});

let photo: CanvasNode;

beforeEach(() => {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 1 });
  photo = putCard('photo', 100, 100, 100, 100, 'image');
  for (const [place, id] of ['plan', 'render', 'sketch'].entries()) {
    putCard(id, 400, 100 + 150 * place, 100, 100, 'result').vdSourceId = 'photo';
  }
  afterMutation();
});

/**
 * The targets of the links that are not hidden one by one; the switch for all lines plays no part.
 */
const shown = () => linksOnCanvas().map(({ to }) => to.vdId);

/**
 * Runs an entry without opening the menu. A label that is not there throws, so each call also
 * checks the exact wording, with its count.
 */
function choose(label: string, node?: CanvasNode): void {
  const entry = (node ? nodeMenu(node) : canvasMenu()).find((each) => each !== 'line' && each.label === label);
  if (!entry || entry === 'line') throw new Error(`the menu has no entry ${label}`);
  entry.run();
}

test('all lines from a picture are hidden and shown in one step, and an undo brings back what each was before', async () => {
  const node = nodeById('render');
  if (node) node.vdLineHidden = true;
  expect(shown()).toEqual(['plan', 'sketch']);
  // The count is of all three links, though one is hidden already. Two can still be seen, so the
  // entry hides; the undo must then leave `render` hidden as it was.
  choose('断开与这张图相关的 3 条连线', photo);
  expect(shown()).toEqual([]);
  await undo();
  expect(shown()).toEqual(['plan', 'sketch']);
  await redo();
  choose('恢复与这张图相关的 3 条连线', photo);
  expect(shown()).toEqual(['plan', 'render', 'sketch']);
  expect(toasts()).toContain('已恢复与这张图相关的连线');
});

test('a line goes with its source, and comes back with it', async () => {
  select(photo);
  hands.press('Delete');
  expect(shown()).toEqual([]);
  await undo();
  expect(shown()).toHaveLength(3);
});

test('lines are drawn until all are hidden, straight or in a curve as the user likes', async () => {
  setSelection();
  // Draws at once before reading, and takes a pixel for part of a line when its alpha is above 60
  // of 255.
  const isDrawn = (x: number, y: number) => {
    layers().main.draw();
    return (layers().main.getContext().getImageData(x, y, 1, 1).data[3] ?? 0) > 60;
  };
  const inCurve = () => isDrawn(300, 150);
  await expect.poll(inCurve).toBe(true);
  choose('隐藏所有连线');
  await expect.poll(inCurve).toBe(false);
  expect(shown()).toHaveLength(3);
  // The cut runs down across all three lines, but while they are hidden it only tells the user
  // where to show them again.
  hands.cut({ x: 300, y: 50 }, { x: 300, y: 400 });
  expect(toasts().at(-1)).toBe('所有连线已隐藏，可在画布右键菜单中显示');
  choose('显示所有连线');
  await expect.poll(inCurve).toBe(true);
  // A third of the way to the lowest card, where the curve would still be higher.
  await expect.poll(() => isDrawn(250, 225)).toBe(false);
  setLineStyle('straight');
  // A straight line from (200, 150) to (400, 450) has fallen by 75 at x = 250, and so passes
  // through (250, 225).
  await expect.poll(() => isDrawn(250, 225)).toBe(true);
  setLineStyle('bezier');
});
