/*
 * Tests the stacking order on a real stage: random raises must survive a reopening, and a raise
 * that changes nothing must leave the stored numbers alone. The tests share one canvas and the
 * counter inside the stacking module, so each begins with `clearScene` and `restack`.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { CanvasNode } from './canvas-node';
import { clearScene } from './clearing';
import { nodes } from './node-list';
import { raise, restack } from './stacking';
import { layers } from './stage';
import { openTestCanvas, putCard } from './test-canvas';

openTestCanvas();

const drawn = () => layers().main.children.flatMap((child) => ('vdId' in child ? [child.vdId] : []));

/** Closes the project and opens it again: the nodes come back in the order of the list. */
function reopen(): void {
  // The list order and `vdStack` are all that is carried over, because `restack` sorts by nothing
  // else.
  const stored = nodes.map(({ id, sceneNode }) => ({ id, stack: sceneNode.vdStack }));
  clearScene();
  for (const { id, stack } of stored) putCard(id).vdStack = stack;
  restack();
}

test('whatever has been raised, the nodes lie over one another after a restart as they lay before', () => {
  const names = ['a', 'b', 'c', 'd', 'e', 'f'];
  fc.assert(
    fc.property(fc.array(fc.subarray(names, { minLength: 1 })), (raised) => {
      clearScene();
      for (const name of names) putCard(name);
      // None of the new cards carries a number, so this takes the module's counter back to 0.
      restack();
      for (const front of raised) {
        const moved = front.flatMap((id) => nodes.find((entry) => entry.id === id)?.sceneNode ?? []);
        raise(moved);
        expect(drawn().slice(-front.length)).toEqual(front);
        const before = drawn();
        reopen();
        expect(drawn()).toEqual(before);
      }
    }),
  );
});

test('what lies in front already is no change to be saved, and thousands are raised at once', () => {
  clearScene();
  for (let count = 0; count < 5000; count += 1) putCard(`n${count}`);
  restack();
  const stacks = () => nodes.map(({ sceneNode }) => sceneNode.vdStack);
  const all = nodes.map(({ sceneNode }): CanvasNode => sceneNode);
  raise(all);
  // The two are in front already and also end the list, so no number is needed.
  raise(all.slice(-2));
  expect(new Set(stacks())).toEqual(new Set([undefined]));

  raise(all.slice(0, 4999));
  // The cards n0 to n4998 get the numbers 1 to 4999; n4999 stays without one, below them.
  expect(drawn().slice(-4999)).toEqual(all.slice(0, 4999).map(({ vdId }) => vdId));
  const before = stacks();
  raise(all.slice(0, 4999));
  expect(stacks()).toEqual(before);
});
