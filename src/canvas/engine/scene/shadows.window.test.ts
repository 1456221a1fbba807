/*
 * Checks how many shadows go off and come back, by the counts that both functions answer and by
 * counting the listed nodes that still cast one.
 */
import type Konva from 'konva';
import { expect, test, vi } from 'vitest';
import { nodes } from '../node-list';
import { openTestCanvas, putCard } from '../test-canvas';
import { dimSceneShadows, restoreSceneShadows } from './shadows';

openTestCanvas();

test('from sixty nodes on, only what is dragged keeps its shadow, until the drop or for twenty seconds', () => {
  vi.useFakeTimers();
  const put = (id: string) => putCard(id).setAttrs({ shadowColor: '#000', shadowBlur: 20 });
  const withShadow = () => nodes.filter(({ sceneNode }) => (sceneNode as Konva.Shape).hasShadow()).length;
  for (let place = 1; place < 60; place += 1) put(`card ${place}`);
  const dragged = put('dragged');
  // Leaves 59 nodes in the list, one below the threshold, so nothing is dimmed; pushing the node
  // back makes it sixty.
  nodes.pop();
  expect([dimSceneShadows([dragged]), withShadow()]).toEqual([0, 59]);
  nodes.push({ id: 'dragged', type: 'card', sceneNode: dragged });
  // The last call answers 0 because the shadows are already off, whatever it is told to keep.
  expect([dimSceneShadows([dragged]), withShadow(), dimSceneShadows([])]).toEqual([59, 1, 0]);
  expect([restoreSceneShadows(), withShadow(), restoreSceneShadows()]).toEqual([59, 60, 0]);

  dimSceneShadows([dragged]);
  vi.advanceTimersByTime(20_000);
  expect(withShadow()).toBe(60);
  vi.useRealTimers();
});
