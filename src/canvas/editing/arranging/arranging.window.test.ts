/*
 * Tests how nodes are arranged: lined up by keys, in a grid, by what they feed, and by stages.
 * Each test starts with a fresh project, builds pictures of known size at known places, runs one
 * way of arranging, and compares positions or boxes. Undo is checked along with it, for the places
 * and for what the view shows afterwards. Expected places are written as sums of card sizes and
 * gaps, so a changed gap in the layout code shows up here as a changed number.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { imageKind } from '../../kinds/image/image-kind';
import { refreshCanvas } from '../../stage/after-mutation';
import { undo } from '../../stage/history/history';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes, nodes } from '../../stage/node-list';
import { selection } from '../../stage/selection';
import { type Box, fastVisualNodeRect, rectIntersects, unionOf } from '../../stage/view/boxes';
import { registerComingNodes } from '../../stage/view/free-place';
import { seenWorld } from '../../stage/view/on-screen';
import { setView, shownView } from '../../stage/view/view';
import { hands } from '../../test-hands';
import { openFreshProject, openTestNodes, toasts } from '../../test-nodes';
import { setSelection } from '../selection/selection';
import { arrangeableNodes, arrangeCanvas, autoLayoutGraph } from './arrange';
import { arrangePipelineStages } from './by-stages';

openTestNodes();
let coming: Box[] = [];
// The function is registered once and reads the variable anew at each call, so a test announces
// coming pictures by assigning to `coming`.
registerComingNodes(() => coming);
beforeEach(() => {
  // Boxes left by an earlier test would push arranged nodes aside in the next.
  coming = [];
  openFreshProject();
});

/** Pictures of 600 × 400 points, which are cards of 612 × 408. */
async function put(id: string, x: number, y: number, source?: string, sy = 1): Promise<void> {
  await imageKind.build({ id, type: 'image', x, y, ow: 600, oh: 400, source, sy }, { deferMedia: true });
  refreshCanvas();
}

/**
 * Positions by id, so that comparisons do not depend on the order of the nodes.
 */
const places = () => Object.fromEntries(nodes.map(({ id, sceneNode }) => [id, [sceneNode.x(), sceneNode.y()]]));

test('the selection lines up by keys, one step each', async () => {
  await put('left', 0, 300);
  await put('right', 900, 20);
  setSelection(canvasNodes());
  await userEvent.keyboard('{ArrowUp}');
  // The corner is the least x and the least y of all, here (0, 20), though no card stood there.
  // The next card follows at 612 + 24 = 636.
  expect(places()).toEqual({ left: [0, 20], right: [636, 20] });
  await userEvent.keyboard('{ArrowLeft}');
  // Both now have the same y, so x decides which comes first. The second lies at 20 + 408 + 24 =
  // 452.
  expect(places()).toEqual({ left: [0, 20], right: [0, 452] });
  await undo();
  await undo();
  expect(places()).toEqual({ left: [0, 300], right: [900, 20] });
});

test('what is lined up in the middle of a drag stays there, and the drag is a step of its own', async () => {
  await put('left', 0, 300);
  await put('right', 900, 20);
  setSelection(canvasNodes());
  // The drag of 50 pixels moves the cards by 200 on the canvas, and the key is pressed before it
  // ends.
  hands.drag({ x: 50, y: 100 }, { x: 100, y: 100 }, {}, () => hands.press('ArrowUp'));
  // Lined up from where the drag had brought them: x begins at 200, and 200 + 612 + 24 = 836.
  expect(places()).toEqual({ left: [200, 20], right: [836, 20] });
  await undo();
  // The first undo takes back the lining up alone; the dragged places remain until the second.
  expect(places()).toEqual({ left: [200, 300], right: [1100, 20] });
  await undo();
  expect(places()).toEqual({ left: [0, 300], right: [900, 20] });
});

test('many pictures are arranged in rows, the results of each as they stood beside it', async () => {
  for (const [place, id] of ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'].entries()) await put(id, 700 * place, 0);
  // They have come in another order.
  await put('a2', 9000, 900, 'a');
  await put('a3', 8000, 1800, 'a');
  await put('a1', 8000, 900, 'a');
  // A single selected node is no choice to arrange, so all pictures on the canvas are taken.
  setSelection(canvasNodes().slice(0, 1));
  arrangeCanvas();
  // What the user does next is not for all of them.
  expect(selection()).toEqual(canvasNodes().slice(0, 1));
  const { a1, a2, a3, ...others } = places();
  // The results follow by their place on the canvas, not by when they were built: a1 and a2 in the
  // upper row, a3 below. They begin 60 to the right of the source's 612, and lie 40 apart: 612 +
  // 40 = 652 across, 408 + 40 = 448 down.
  expect([a1, a2, a3]).toEqual([
    [672, 0],
    [672 + 652, 0],
    [672, 448],
  ]);
  const bounds = unionOf(canvasNodes().map(fastVisualNodeRect)) ?? { width: 0, height: 1 };
  expect(bounds.width / bounds.height).toBeGreaterThan(0.7);
  expect(bounds.width / bounds.height).toBeLessThan(3);
  // The next group begins 80 after the right edge of a2.
  expect(others.b).toEqual([672 + 652 + 612 + 80, 0]);
  await undo();
  // One undo takes back the whole arrangement: h was the eighth, at 7 × 700.
  expect(places().h).toEqual([4900, 0]);
});

test('upright and wide pictures of one width are arranged in columns without holes, and once more in the same places', async () => {
  const heights = [1, 1.25, 2, 1, 1.5];
  // An empty source matches no id, so each picture is a group of its own.
  for (let place = 0; place < 30; place += 1) await put(`${place}`, 700 * place, 0, '', heights[place % 5]);
  arrangeCanvas();
  const arranged = places();
  const cards = canvasNodes().map(fastVisualNodeRect);
  for (const left of new Set(cards.map(({ x }) => x))) {
    const column = cards.filter(({ x }) => x === left);
    // The height of a column without holes: all its cards and 40 between neighbours. Three cards
    // of 408, 510 and 816 would give 1734 + 80 = 1814.
    const filled = column.reduce((sum, { height }) => sum + height, 40 * (column.length - 1));
    expect(unionOf(column)?.height).toBeCloseTo(filled);
  }
  setSelection([]);
  arrangeCanvas();
  expect(places()).toEqual(arranged);
  expect(toasts().at(-1)).toBe('已经排好，没有移动');

  // The same beside something else.
  nodeKind('collapsed')?.build({ id: 'merged', type: 'collapsed', x: 0, y: -900 }, { deferMedia: true });
  refreshCanvas();
  // The two runs are compared with each other and not with the earlier places, which the added
  // node may change.
  const twice = [1, 2].map(() => {
    setSelection([]);
    arrangeCanvas();
    return places();
  });
  expect(twice[1]).toEqual(twice[0]);
  expect(twice[1]?.merged).toEqual([0, -900]);

  // They are found again from anywhere.
  setView({ x: -90_000, y: 0, scale: 1 });
  // The view has to come back even if no node moves, since showing the nodes does not depend on a
  // move.
  arrangeCanvas();
  expect(canvasNodes().some((node) => rectIntersects(fastVisualNodeRect(node), seenWorld()))).toBe(true);
});

test('selected pictures that would cover others when they are arranged come to stand beside them', async () => {
  // The two kinds alternate with 40 between cards, so the selected ones have others standing in
  // their midst.
  for (const [place, id] of ['a1', 'b1', 'a2', 'b2', 'a3', 'b3'].entries()) await put(id, 652 * place, 0);
  const before = places();
  setSelection(canvasNodes().filter(({ vdId }) => vdId.startsWith('a')));
  arrangeCanvas();
  const [own, others] = ['a', 'b'].map((room) =>
    canvasNodes()
      .filter(({ vdId }) => vdId.startsWith(room))
      .map(fastVisualNodeRect),
  );
  expect(own?.some((box) => others?.some((other) => rectIntersects(box, other)))).toBe(false);
  const { b1, b2, b3 } = places();
  // Those that were not selected must not give way.
  expect(before).toMatchObject({ b1, b2, b3 });
  // Whoever takes that back sees them where they are again.
  setView({ x: -90_000, y: 0, scale: 1 });
  // The undo step carries the same check as the arranging: if none of the nodes is in sight, the
  // view is brought to them.
  await undo();
  expect(places()).toEqual(before);
  expect(selection().every((node) => rectIntersects(fastVisualNodeRect(node), seenWorld()))).toBe(true);
});

test('F puts what was made from a picture on its right, around others that lie in the way', async () => {
  await put('photo', 100, 100);
  await put('one', 0, 0, 'photo');
  await put('two', 0, 900, 'photo');
  // 40 times as high as the others, it reaches from y = 150 down to 150 + 40 × 408 = 16470.
  await put('stranger', 800, 150, '', 40);
  setSelection(canvasNodes().slice(0, 1));
  await userEvent.keyboard('f');
  const { photo, one = [], two = [], stranger } = places();
  expect(photo).toEqual([100, 100]);
  expect(stranger).toEqual([800, 150]);
  expect(two[0]).toBeGreaterThan(Number(one[0]));
  // The result's column runs from 768 to 1380 and the stranger from 800 to 1412, so the two would
  // overlap at any shared height. The result therefore has to stand below the stranger, less than
  // 40 from its lower edge.
  expect(one[0]).toBe(100 + 612 + 56);
  expect(one[1]).toBeGreaterThanOrEqual(150 + 40 * 408);
  expect(one[1]).toBeLessThan(150 + 40 * 408 + 40);
});

// The third entry names what has to be kept clear. Notes are missing for the layout by what nodes
// feed, because it looks out for arrangeable nodes and coming boxes, and brings notes to the front
// instead.
test.each<[string, () => void, string[]]>([
  ['in a grid', arrangeCanvas, ['picture', 'coming', 'note']],
  ['by what they feed', () => autoLayoutGraph(), ['picture', 'coming']],
  ['by stages', arrangePipelineStages, ['picture', 'coming', 'note']],
])(
  'nodes that are arranged %s cover no other picture that stays, and nothing still to come',
  async (_how, arrange, staying) => {
    for (const stays of staying) {
      openFreshProject();
      await put('photo', 0, 0);
      for (const id of ['one', 'two', 'three']) await put(id, 0, 3000, 'photo');
      // Taken while the photo and its three results are the only nodes, before the obstacle is
      // added.
      const selected = canvasNodes();
      if (stays === 'note') nodeKind('note')?.build({ id: 'note', type: 'note', x: 700, y: 100 }, { deferMedia: true });
      if (stays === 'picture') await put('other', 700, 100);
      // All obstacles begin at (700, 100), just right of the photo, where its results would be
      // likely to go.
      coming = stays === 'coming' ? [{ x: 700, y: 100, width: 612, height: 408 }] : [];
      refreshCanvas();
      setSelection(selected);
      arrange();
      const boxes = [...canvasNodes().map(fastVisualNodeRect), ...coming];
      // Four arranged nodes and one obstacle. If the obstacle were not built, the check for
      // overlaps would prove nothing.
      expect(boxes).toHaveLength(5);
      expect(
        boxes.some((box) => boxes.some((other) => other !== box && rectIntersects(box, other))),
        stays,
      ).toBe(false);
    }
  },
);

test('a note moves nothing that is in order by what it feeds, and lies on it; whoever works near by stays there', async () => {
  await put('photo', 0, 0);
  for (const id of ['one', 'two', 'three']) await put(id, 0, 3000, 'photo');
  autoLayoutGraph(canvasNodes());
  const arranged = places();
  const [x = 0, y = 0] = arranged.one ?? [];
  nodeKind('note')?.build({ id: 'note', type: 'note', x, y }, { deferMedia: true });
  refreshCanvas();
  // Puts the place of the first result, and so the note, at (0, 10) on the screen.
  const view = { x: -x, y: 10 - y, scale: 1 };
  setView(view);
  setSelection(arrangeableNodes());
  autoLayoutGraph();
  expect(places()).toEqual({ ...arranged, note: [x, y] });
  // The node with the highest place in the drawing order is the note.
  expect(
    canvasNodes()
      .toSorted((one, other) => one.zIndex() - other.zIndex())
      .at(-1)?.vdId,
  ).toBe('note');

  // The photo is moved out of order, so that the layout has something to do and undo something to
  // take back. Arranged nodes remain in sight throughout, so the view must stay exactly as it was.
  canvasNodes()[0]?.position({ x: 0, y: 900 });
  autoLayoutGraph();
  await undo();
  expect(shownView()).toEqual(view);
});

test('without anything connected only the view moves', async () => {
  await put('alone', 0, 0);
  setSelection(canvasNodes());
  arrangePipelineStages();
  expect(places()).toEqual({ alone: [0, 0] });
});
