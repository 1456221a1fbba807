/*
 * Checks that `layout1` lists the cards whose edges lead to it, in edge order and with `gc-`
 * before each key.
 */
import { expect, test } from 'vitest';
import { GUIDE_EDGES, GUIDE_NODES } from './content';

test('the book has the pictures that are connected with it: edges that are restored bring none along', () => {
  const connected = GUIDE_EDGES.filter(([, to]) => to === 'layout1').map(([from]) => `gc-${from}`);
  expect(GUIDE_NODES.layout1.layout.items.map(({ sourceNodeId }) => sourceNodeId)).toEqual(connected);
});
