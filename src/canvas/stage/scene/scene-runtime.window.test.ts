/*
 * Checks which nodes a pass over the scene hides, shows and reports, with cards placed inside and
 * outside the view. Seven cards stand ready before each test, one fewer than it takes for hiding
 * to begin, so a single further card turns it on. The passes are mostly started by hand with
 * syncScene, after a card, the view or the selection has changed.
 */
import { beforeEach, expect, test } from 'vitest';
import { afterMutation } from '../after-mutation';
import { clearScene } from '../clearing';
import { nodes } from '../node-list';
import { changeSelection } from '../selection';
import { layers } from '../stage';
import { openTestCanvas, putCard } from '../test-canvas';
import { setView } from '../view/view';
import { hideNode, showNode } from './hiding';
import { followVisibility, sceneStats, setForceVisible, syncScene } from './scene-runtime';

/** The settled view looks again at what is visible; here, the tests do. */
const NEVER = 1_000_000;

openTestCanvas();

const reports: string[] = [];
// Follows once for the whole file, so the array is emptied in place and never replaced.
followVisibility(({ vdId }, isVisible) => reports.push(`${vdId} ${isVisible ? 'appears' : 'goes'}`));

/** The canvas is 800 × 600; most cards lie in its corner. */
beforeEach(() => {
  clearScene();
  setView({ x: 0, y: 0, scale: 1 }, NEVER);
  for (let place = 1; place <= 7; place += 1) putCard(`near ${place}`);
  syncScene();
  reports.length = 0;
});

/**
 * Lists what is hidden for whatever reason, not just for lying out of view.
 */
const hidden = () => nodes.filter(({ sceneNode }) => !sceneNode.visible()).map(({ id }) => id);

test('from eight nodes on, those more than 500 pixels out of view are hidden, at every zoom', () => {
  const [first] = nodes;
  first?.sceneNode.x(5000);
  expect(syncScene()).toEqual({ total: 7, visible: 7, culled: 0, enabled: false });
  first?.sceneNode.x(0);
  putCard('a little to the right', 800 + 400);
  // The margin ends at 800 + 500 = 1300, between this card at 1400 and the one at 1200.
  putCard('far to the right', 800 + 600);
  expect(syncScene()).toEqual({ total: 9, visible: 8, culled: 1, enabled: true });
  expect(hidden()).toEqual(['far to the right']);

  setView({ x: 0, y: 0, scale: 0.5 }, NEVER);
  // At half the size, view and margin reach to 1600 + 1000 = 2600 in the world.
  putCard('twice as far', 1600 + 900);
  putCard('too far', 1600 + 1100);
  syncScene();
  expect(hidden()).toEqual(['too far']);
});

test('a selected node is visible wherever it lies', () => {
  const far = putCard('far', 9000);
  syncScene();
  expect(hidden()).toEqual(['far']);
  changeSelection([far]);
  syncScene();
  expect(hidden()).toEqual([]);
  changeSelection([]);
  syncScene();
  expect(hidden()).toEqual(['far']);
});

test('each node is reported when it is new and when that changes, but not while all are shown for an export', () => {
  const far = putCard('far', 9000);
  syncScene();
  syncScene();
  expect(reports.splice(0)).toEqual(['far goes']);
  setForceVisible(true);
  expect([hidden(), sceneStats().enabled]).toEqual([[], false]);
  putCard('new');
  setForceVisible(false);
  // The far card is hidden again without a report, since it was last reported as gone.
  expect([hidden(), reports.splice(0)]).toEqual([['far'], ['new appears']]);
  far.x(0);
  afterMutation();
  expect([hidden(), reports]).toEqual([[], ['far appears']]);
});

test('a node is seen when no reason hides it any more', () => {
  const far = putCard('far', 9000);
  hideNode(far, 'panel');
  hideNode(far, 'filter');
  syncScene();
  // Takes away just the reason of lying out of view; the other two still hide the card.
  setForceVisible(true);
  expect(hidden()).toEqual(['far']);
  setForceVisible(false);
  far.x(0);
  showNode(far, 'panel');
  syncScene();
  showNode(far, 'unheard-of');
  expect(hidden()).toEqual(['far']);
  showNode(far, 'filter');
  expect(hidden()).toEqual([]);
});

test('a view far away shows its nodes in its first drawing', () => {
  putCard('far', 9000, 100);
  syncScene();
  setView({ x: -8900, y: 0, scale: 1 }, NEVER);
  // No syncScene comes before this: the drawing itself finds that the view has left the area last
  // looked at, and shows the card before it draws.
  layers().main.draw();
  const [, , , alpha] = layers().main.getContext().getImageData(150, 150, 1, 1).data;
  expect([hidden().includes('far'), alpha]).toEqual([false, 255]);
});
