import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { imageKind } from '../../kinds/image/image-kind';
import { refreshCanvas } from '../../stage/after-mutation';
import { undo } from '../../stage/history/history';
import { canvasNodes, nodes } from '../../stage/node-list';
import { hands } from '../../test-hands';
import { openFreshProject, openTestNodes } from '../../test-nodes';
import { setSelection } from '../selection/selection';
import { arrangePipelineStages } from './by-stages';

openTestNodes();
beforeEach(openFreshProject);

/** Pictures of 600 × 400 points, which are cards of 612 × 408. */
async function put(id: string, x: number, y: number, source?: string, sy = 1): Promise<void> {
  await imageKind.build({ id, type: 'image', x, y, ow: 600, oh: 400, source, sy }, { deferMedia: true });
  refreshCanvas();
}

const places = () => Object.fromEntries(nodes.map(({ id, sceneNode }) => [id, [sceneNode.x(), sceneNode.y()]]));

test('the selection lines up by keys, one step each', async () => {
  await put('left', 0, 300);
  await put('right', 900, 20);
  setSelection(canvasNodes());
  await userEvent.keyboard('{ArrowUp}');
  expect(places()).toEqual({ left: [0, 20], right: [636, 20] });
  await userEvent.keyboard('{ArrowLeft}');
  expect(places()).toEqual({ left: [0, 20], right: [0, 452] });
  await undo();
  await undo();
  expect(places()).toEqual({ left: [0, 300], right: [900, 20] });
});

test('what is lined up in the middle of a drag stays there, and the drag is a step of its own', async () => {
  await put('left', 0, 300);
  await put('right', 900, 20);
  setSelection(canvasNodes());
  hands.drag({ x: 50, y: 100 }, { x: 100, y: 100 }, {}, () => hands.press('ArrowUp'));
  expect(places()).toEqual({ left: [200, 20], right: [836, 20] });
  await undo();
  expect(places()).toEqual({ left: [200, 300], right: [1100, 20] });
  await undo();
  expect(places()).toEqual({ left: [0, 300], right: [900, 20] });
});

test('F puts what was made from a picture on its right, around others that lie in the way', async () => {
  await put('photo', 100, 100);
  await put('one', 0, 0, 'photo');
  await put('two', 0, 900, 'photo');
  await put('stranger', 800, 150, '', 40);
  setSelection(canvasNodes().slice(0, 1));
  await userEvent.keyboard('f');
  const { photo, one = [], two = [], stranger } = places();
  expect(photo).toEqual([100, 100]);
  expect(stranger).toEqual([800, 150]);
  expect(two[0]).toBeGreaterThan(Number(one[0]));
  expect(one[0]).toBe(100 + 612 + 56);
  expect(one[1]).toBeGreaterThanOrEqual(150 + 40 * 408);
  expect(one[1]).toBeLessThan(150 + 40 * 408 + 40);
});

test('without anything connected only the view moves', async () => {
  await put('alone', 0, 0);
  setSelection(canvasNodes());
  arrangePipelineStages();
  expect(places()).toEqual({ alone: [0, 0] });
});
