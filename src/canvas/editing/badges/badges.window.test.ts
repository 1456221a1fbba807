/*
 * Checks in a real browser which badges nodes have, where they lie and what the pointer reads from
 * them. Nodes are put on an empty canvas, connected or selected, and `placedBadges` is then asked
 * for the outcome; only the last test goes through the mouse and the title of the mount. The view
 * is set back to scale 1 at the origin before each test, so world and screen coordinates agree
 * until a test zooms.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { removeEdges } from '../../graph/edge-changes';
import { connect } from '../../graph/open-graph';
import { buildImageNode } from '../../kinds/image/image-node';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { placedBadges } from '../../stage/scene/badges';
import { layers, mount } from '../../stage/stage';
import { putCard } from '../../stage/test-canvas';
import { mouse } from '../../stage/test-mouse';
import { rectIntersects } from '../../stage/view/boxes';
import { setView } from '../../stage/view/view';
import { openFreshProject, openTestNodes } from '../../test-nodes';
import { setSelection } from '../selection/selection';

await page.viewport(800, 600);
openTestNodes();
beforeEach(() => {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 1 });
});

/**
 * The bitmap is only 60 by 40; the node made of it is shown 612 wide, which the mouse positions in
 * the last test count on. `more` is spread last and can replace any of the defaults.
 */
function picture(id: string, more: object = {}): CanvasNode {
  const canvas = Object.assign(document.createElement('canvas'), { width: 60, height: 40 });
  return buildImageNode({ id, type: 'image', x: 50, y: 50, ...more }, canvas);
}

/** What a node's badges say, and how many there are without a word. */
const tips = (node: CanvasNode) => placedBadges(node).map(({ badge }) => badge.tip);

// Picture 3 is connected first, so `one` is the first generator and counts 3, 1, 0, 2 as its
// cameras 1 to 4; picture 4 is the fifth and gets nothing. Picture 1 is also the first camera of
// `other`, but keeps the 2 it already has.
test('what feeds the cameras of a generator has their numbers, the first four and each only one', () => {
  const [one, other] = [putCard('one', 0, 0, 99, 99, 'generator'), putCard('other', 0, 0, 99, 99, 'generator')];
  const pictures = Array.from({ length: 5 }, (_, place) => picture(`picture ${place}`));
  afterMutation();
  const feed = (place: number, to: CanvasNode) => connect({ from: `picture ${place}`, to: to.vdId, port: 'structure' });
  feed(3, one);
  feed(1, other);
  for (const place of [1, 0, 2, 4]) feed(place, one);
  expect(pictures.map(tips)).toEqual([['机位 3'], ['机位 2'], ['机位 4'], ['机位 1'], []]);
  // Now the oldest edge left leads to `other`, so that generator counts first and picture 1
  // becomes camera 1. In `one`, pictures 0, 2 and 4 follow it as 2, 3 and 4.
  removeEdges(({ from }) => from === 'picture 3');
  expect(pictures.map(tips)).toEqual([['机位 2'], ['机位 1'], ['机位 3'], [], ['机位 4']]);
});

test('of several selected nodes the first 24 are numbered', () => {
  const cards = Array.from({ length: 30 }, (_, place) => putCard(`card ${place}`));
  const numbered = () => cards.filter((card) => placedBadges(card).length > 0).length;
  setSelection(cards);
  expect(numbered()).toBe(24);
  setSelection(cards.slice(0, 1));
  expect(numbered()).toBe(0);
});

test('seen from afar, upright pictures have their numbers like the lying ones beside them', () => {
  const cards = [putCard('upright', 0, 0, 306, 408), putCard('lying', 330, 0, 612, 408)];
  setSelection(cards);
  // The upright card is now about 46 by 61 pixels and the lying one 92 by 61, so a limit on width
  // alone could treat them differently.
  setView({ x: 0, y: 0, scale: 0.15 });
  expect(cards.map((card) => placedBadges(card).length)).toEqual([1, 1]);
});

// Four badges meet on one node: the star, the enlargement, the camera number and the place in the
// selection.
test('a final, enlarged camera picture in a selection shows all of it at every zoom, until it is seen too small', async () => {
  const upscale = { resolution: '2k', sharpened: true };
  const node = picture('photo', { star: true, upscale });
  putCard('generator', 0, 0, 99, 99, 'generator');
  afterMutation();
  connect({ from: 'photo', to: 'generator', port: 'structure' });
  setSelection([node, putCard('other')], true);
  for (const scale of [3, 1, 0.5, 0.2]) {
    setView({ x: 0, y: 0, scale });
    const boxes = placedBadges(node).map(({ box }) => box);
    expect(boxes).toHaveLength(4);
    // Each box is compared with those after it only, so the four make six pairs and none is met
    // twice.
    const overlaps = boxes.flatMap((box, place) =>
      boxes.slice(place + 1).filter((other) => rectIntersects(box, other)),
    );
    expect(overlaps, `at ${scale}`).toEqual([]);
  }
  // The picture is about 61 pixels wide here, half of what it had at 0.2, and all four badges go
  // at once.
  setView({ x: 0, y: 0, scale: 0.1 });
  expect(placedBadges(node)).toEqual([]);

  setView({ x: 0, y: 0, scale: 1 });
  // Draws at once instead of with a later frame, so that the pointer meets the picture at its new
  // scale.
  layers().main.draw();
  await mouse.move(50 + 612 - 4 - 20 - 4 - 10, 65);
  expect(mount().title).toMatch(/^AI放大 \| 2K/);
  // Still over the picture but on no badge, so the title has to be emptied again.
  await mouse.move(300, 300);
  expect(mount().title).toBe('');
});
