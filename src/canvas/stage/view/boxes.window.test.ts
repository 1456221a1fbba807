/*
 * Holds the box worked out from a node's attributes against the scene graph's own, to six
 * decimals.
 */
import { expect, test } from 'vitest';
import { openTestCanvas, putCard } from '../test-canvas';
import { fastVisualNodeRect, visualNodeRect } from './boxes';
import { setView } from './view';

openTestCanvas();

test.each([
  {},
  { rotation: 90 },
  { rotation: -30, scaleX: 1.5 },
  { rotation: 200, scaleX: -1, scaleY: 2, offsetX: 30, offsetY: -10 },
  { scaleX: -0.5 },
  { skewX: 0.3 },
  { width: 0 },
])('the quick box of a node with %o is the one that the scene graph finds', (attributes) => {
  // With the view moved and zoomed, a box in stage pixels would differ from one in world units.
  setView({ x: 70, y: -20, scale: 0.3 });
  const card = putCard('card', 12.5, -300, 160, 90);
  card.setAttrs(attributes);
  const [quick, exact] = [fastVisualNodeRect(card), visualNodeRect(card)];
  for (const side of ['x', 'y', 'width', 'height'] as const) expect(quick[side]).toBeCloseTo(exact[side], 6);
});
