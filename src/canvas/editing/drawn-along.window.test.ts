/*
 * Checks that lines between cards, which are no nodes themselves, are redrawn along with the cards
 * they join, and that no more is drawn than needed. linesOf works out the lines from where the
 * cards are now. It serves both the registered callback, which names the areas to redraw, and the
 * shape that paints them. One test counts draws and lines for a single drag; the other compares
 * pixels after random steps.
 */
import * as fc from 'fast-check';
import Konva from 'konva';
import { beforeEach, expect, test } from 'vitest';
import { afterMutation } from '../stage/after-mutation';
import type { CanvasNode } from '../stage/canvas-node';
import { emptyHistory, redo, undo } from '../stage/history/history';
import { canvasNodes, nodes } from '../stage/node-list';
import { nodesInHand } from '../stage/scene/hand';
import { isBeingDrawn } from '../stage/scene/layer-drawing';
import { registerDrawnAlong } from '../stage/scene/redrawing-nodes';
import { layers } from '../stage/stage';
import { putCard } from '../stage/test-canvas';
import { type Box, fastVisualNodeRect, unionOf } from '../stage/view/boxes';
import { setView, view } from '../stage/view/view';
import { hands } from '../test-hands';
import { openFreshProject, openTestNodes } from '../test-nodes';
import { select, setSelection } from './selection/selection';

/** The settled view draws everything anew; here, what is drawn stays to be seen. */
const NEVER = 1_000_000;

openTestNodes();

/** Stands in for an edge: a line from the corner of one card to that of the next. */
interface Line {
  ends: [CanvasNode, CanvasNode];
  box: Box;
}

/** Lines of what is in the hand follow the copies, and are drawn elsewhere. */
function linesOf(changed: ReadonlySet<CanvasNode>): Line[] {
  const cards = canvasNodes();
  // The list without its first card is one place behind the whole, so the same index finds the
  // card before: place 0 pairs the second card with the first.
  return cards.slice(1).flatMap((to, place) => {
    const from = cards[place];
    if (!from || !(changed.has(from) || changed.has(to)) || [from, to].some((end) => nodesInHand().has(end))) return [];
    // Four units around each corner leave room for half of the line's width of 6, which would
    // otherwise stick out of its box and stay behind.
    const corners = [from, to].map(fastVisualNodeRect).map(({ x, y }) => ({ x: x - 4, y: y - 4, width: 8, height: 8 }));
    const box = unionOf(corners);
    return box ? [{ ends: [from, to], box }] : [];
  });
}

let drawnLines = 0;
registerDrawnAlong((changed) => linesOf(changed).map(({ box }) => box));
const lines = new Konva.Shape({
  listening: false,
  sceneFunc({ _context: pen }) {
    for (const { ends, box } of linesOf(new Set(canvasNodes()))) {
      // Lines outside the area being redrawn are skipped and not counted, so drawnLines tells how
      // much work a change caused.
      if (!isBeingDrawn(box)) continue;
      const [from, to] = ends.map(fastVisualNodeRect);
      pen.beginPath();
      pen.moveTo(from?.x ?? 0, from?.y ?? 0);
      pen.lineTo(to?.x ?? 0, to?.y ?? 0);
      pen.lineWidth = 6;
      pen.stroke();
      drawnLines += 1;
    }
  },
});

function putCards(count: number, perRow: number): void {
  openFreshProject();
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
  layers().main.add(lines);
  lines.moveToBottom();
  for (let place = 0; place < count; place += 1) {
    putCard(`card ${place}`, 100 + (place % perRow) * 150, 150 + Math.floor(place / perRow) * 200, 60, 60);
  }
  afterMutation();
  emptyHistory();
  // Draws once, so that a test starts from a finished picture and its first change can be drawn in
  // part.
  drawn();
}

function drawn(): Uint8ClampedArray {
  const { main } = layers();
  // Draws at once instead of in the next frame, so the pixels read below are up to date.
  main.draw();
  return main.getContext().getImageData(0, 0, 800, 600).data;
}

beforeEach(() => putCards(4, 4));

test('a card with lines is dragged without a drawing of the others, and only its own lines are drawn at the end', () => {
  // Eight rows of five, of which those at 150, 350 and 550 lie in view. The line from the fifth
  // card to the sixth runs back across the whole row, so its box covers the first card, too.
  putCards(40, 5);
  let draws = 0;
  layers().main.on('draw.test', () => (draws += 1));
  drawnLines = 0;
  hands.drag({ x: 130, y: 180 }, { x: 160, y: 220 });
  drawn();
  layers().main.off('draw.test');
  // Of the fifteen in view, those that cross what has changed.
  expect([draws, drawnLines]).toEqual([1, 3]);
});

test('whatever moves, no line stays where it was', async () => {
  const middle = (place: number) => {
    const { x, y } = nodes[place]?.sceneNode.position() ?? { x: 0, y: 0 };
    // Half of a card's 60 leads to its middle. World and screen differ only by the view's offset,
    // as the scale stays 1.
    return { x: view().x + x + 30, y: view().y + y + 30 };
  };
  const steps: Record<string, () => unknown> = {
    'a drag': () => hands.drag(middle(1), { x: middle(1).x + 30, y: middle(1).y + 90 }),
    'a drag of two': () => {
      // After deletions there may be no card at a place; it is then left out. The drag starts on
      // one of the selected cards, so the other goes along.
      setSelection([0, 2].flatMap((place) => nodes[place]?.sceneNode ?? []));
      hands.drag(middle(2), { x: middle(2).x - 20, y: middle(2).y + 50 });
    },
    'a deletion': () => {
      select(nodes[1]?.sceneNode);
      hands.press('Delete');
    },
    'an undo': undo,
    'a redo': redo,
    'a pan': () => setView({ ...view(), x: view().x - 15, y: view().y + 10 }, NEVER),
  };
  await fc.assert(
    fc.asyncProperty(fc.array(fc.constantFrom(...Object.keys(steps)), { maxLength: 8 }), async (names) => {
      // beforeEach runs once for the whole test, but every sequence tried needs its own four cards
      // and an empty history.
      putCards(4, 4);
      for (const name of names) {
        await steps[name]?.();
        const shown = drawn();
        // Asks for the layer again, to have a second picture to hold against what the step left. A
        // line left behind or missing shows as a difference between them.
        layers().main.batchDraw();
        const whole = drawn();
        // Slight differences at smoothed edges stay below 100 and are not counted, while a line
        // left behind changes far more than ten bytes.
        const torn = whole.filter((byte, place) => Math.abs(byte - (shown[place] ?? 0)) > 100).length;
        expect(torn, `after ${name}`).toBeLessThan(10);
      }
    }),
    { numRuns: 12 },
  );
});
