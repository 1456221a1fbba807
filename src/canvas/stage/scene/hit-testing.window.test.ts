/*
 * Checks two ways of finding what lies under a point: the stage's `getIntersection`, which answers
 * with a shape, and `nodeAtClientPoint`, which goes by the boxes of visible nodes and answers with
 * an entry of the node list. Both tests share one canvas, but each begins with a cleared scene and
 * the same view. They name points in world units, which their `found` helpers convert.
 */
import Konva from 'konva';
import { beforeEach, expect, test } from 'vitest';
import type { CanvasNode } from '../canvas-node';
import { clearScene } from '../clearing';
import { nodes } from '../node-list';
import { changeSelection } from '../selection';
import { layers, stage, transformer } from '../stage';
import { openTestCanvas, putCard } from '../test-canvas';
import { setView } from '../view/view';
import { nodeAtClientPoint } from './hit-testing';
import { syncScene } from './scene-runtime';

openTestCanvas();

beforeEach(() => {
  clearScene();
  // Both `found` helpers repeat these numbers and must change with them: world (150, 150) is asked
  // for at (175, 125).
  setView({ x: 100, y: 50, scale: 0.5 });
});

/** A card with a button, as kinds with controls have them. */
function putGroup(x: number, y: number): CanvasNode {
  const group = new Konva.Group({ x, y });
  // Later children lie on top. The label does not listen, so (30, 30) falls through to the button.
  group.add(
    new Konva.Rect({ name: 'ground', width: 200, height: 200, fill: '#888' }),
    new Konva.Rect({ name: 'button', x: 20, y: 20, width: 40, height: 40, fill: '#333' }),
    new Konva.Text({ name: 'label', x: 20, y: 20, text: 'open', listening: false }),
  );
  const sceneNode = Object.assign(group, { vdId: 'group', vdType: 'card' });
  layers().main.add(group);
  nodes.push({ id: 'group', type: 'card', sceneNode });
  return sceneNode;
}

test('the stage finds the topmost shape under a point, whatever lies there', () => {
  const turned = putCard('turned', 400, 0, 200, 200);
  turned.setAttrs({ rotation: 45, name: 'turned' });
  putGroup(0, 0);
  const cover = putCard('cover', 100, 100, 200, 200).name('cover');
  const found = (x: number, y: number) =>
    stage()
      .getIntersection({ x: 100 + x / 2, y: 50 + y / 2 })
      ?.name();
  expect([found(10, 10), found(30, 30), found(150, 150), found(310, 290)]).toEqual([
    'ground',
    'button',
    'cover',
    undefined,
  ]);
  // Within the box of the turned card, but not on it; then on it.
  expect([found(280, 20), found(400, 100)]).toEqual([undefined, 'turned']);

  changeSelection([cover]);
  transformer().nodes([cover]);
  // One pixel outside the cover's corner but still over the ground: the handle has to win over the
  // group.
  expect(found(98, 98)).toContain('top-left');
  cover.hide();
  expect(found(150, 150)).toBe('ground');
  turned.listening(false);
  expect(found(400, 100)).toBeUndefined();
});

test('a point of the page finds the topmost node, borders of its box included, and no hidden one', () => {
  putCard('below', 0, 0, 200, 200);
  putCard('above', 100, 100, 200, 200);
  const found = (x: number, y: number) => nodeAtClientPoint(100 + x / 2, 50 + y / 2)?.id;
  expect([found(50, 50), found(100, 100), found(200, 200), found(300, 300), found(301, 300)]).toEqual([
    'below',
    'above',
    'above',
    'above',
    undefined,
  ]);
  // This changes the order on the layer, not in `nodes`; (150, 150) lies in both boxes, so the
  // layer decides.
  nodes[0]?.sceneNode.moveToTop();
  expect(found(150, 150)).toBe('below');

  for (let place = 0; place < 8; place += 1) putCard(`far ${place}`, 9000);
  // Has to run before the question: `nodeAtClientPoint` looks at `visible()`, not at what the view
  // shows.
  syncScene();
  expect(found(9050, 50)).toBeUndefined();
});
