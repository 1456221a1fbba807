/*
 * Checks port lookup, the connection rule, the edge helpers of a collapsed group and the migration
 * of stored states, as calls on plain data. The two tables run against the node definitions the
 * canvas uses, so changing the ports of a kind can break them. The group test builds its edges
 * with `edge` and carries the same few through splitting, standing in and restoring.
 */
import { expect, test } from 'vitest';
import type { EdgeRecord } from '../../contract/canvas-state';
import {
  canConnect,
  collapsedBoundaryEdges,
  collapsedInternalEdges,
  collapsedProxyEdges,
  collapsedRestoreEdges,
  getNodeDef,
  migrateCanvasState,
  resolvePort,
} from './core';

// An empty id counts as none given, so the first input is found, while an id of the other
// direction finds nothing. `constructor` must not reach what every object inherits.
test.each([
  ['generator', '', 'in', 'structure'],
  ['generator', 'result', 'in', undefined],
  ['generator', 'result', 'out', 'result'],
  ['variant', undefined, 'in', undefined],
  ['collapsed', 'images', 'in', 'images'],
  ['collapsed', 'product', 'in', undefined],
  ['constructor', undefined, 'in', undefined],
])('%s, port "%s" (%s) is %s', (type, port, direction, found) => {
  expect(resolvePort(type, port, direction)?.id).toBe(found);
});

// Without a port the first input decides: `param` fits `params`, but not `structure`, which comes
// first on a generator.
test.each([
  ['param', 'generator', 'params', true],
  ['param', 'generator', 'structure', false],
  ['param', 'generator', undefined, false],
  ['tool', 'generator', 'structure', true],
  ['layout', 'collapsed', 'media', false],
  ['compare', 'image', undefined, false],
  ['note', 'generator', undefined, false],
  [undefined, 'generator', undefined, false],
  ['image', 'toString', undefined, false],
])('from %s to %s, port %s: %s', (from, to, port, allowed) => {
  expect(canConnect(from, to, port)).toBe(allowed);
});

test('a card of a group takes any number of edges', () => {
  expect(new Set(getNodeDef('collapsed')?.inputs.map(({ max }) => max))).toEqual(new Set([Infinity]));
});

function edge(id: string, from: string, to: string, port = 'image'): EdgeRecord {
  return { id, from, to, port, role: 'flow' };
}

test('the edges of a group are told apart, stand in for each other and come back once', () => {
  const inside = edge('1', 'a', 'b');
  const out = edge('2', 'b', 'x');
  // Without id and role, this edge shows what a proxy falls back to: `edge` in its id, and `flow`.
  const into = { ...edge('', 'y', 'a', 'style'), role: '' };
  const edges = [inside, null, out, edge('3', 'x', 'y'), into];

  expect(collapsedInternalEdges(edges, ['a', 'b'])).toEqual([inside]);
  expect(collapsedBoundaryEdges(edges, new Set(['a', 'b']))).toEqual([out, into]);
  expect(collapsedProxyEdges(edges, ['a', 'b'], 'card')).toEqual([
    edge('2::collapsed::card', 'card', 'x'),
    edge('edge::collapsed::card', 'y', 'card', 'style'),
  ]);
  expect(collapsedProxyEdges(edges, ['a', 'b'], null)).toEqual([]);

  // The twin shares id 2 with `out`, so the one that came first stays despite the other port. The
  // copy of `into` has no id and is known by its ends and port, `y>a:style`; the edge without a
  // beginning is dropped.
  const twin = { ...out, port: 'other' };
  expect(collapsedRestoreEdges([inside, out, into], [twin, { ...into }, edge('4', '', 'x')])).toEqual([
    inside,
    out,
    into,
  ]);
  expect(collapsedRestoreEdges(undefined, undefined)).toEqual([]);
});

test('a stored state is brought into the form of today and stays as it is itself', () => {
  expect(migrateCanvasState(undefined)).toBeUndefined();
  expect(migrateCanvasState({})).toEqual({
    nodes: [],
    edges: [],
    stage: { x: 0, y: 0, scale: 1 },
    rooms: {},
    version: 3,
  });

  const stored = {
    version: 1,
    anchor: 'n1',
    stage: { x: 7 },
    rooms: null,
    nodes: [{ text: 'old' }, null, 5, { id: 'n1', type: 'note' }],
    edges: [null, { from: 'n1' }],
  };
  // Migrating writes ids and types into nodes, so a copy taken beforehand is needed to notice if
  // those writes reached the stored ones.
  const before = structuredClone(stored);
  const state = migrateCanvasState(stored);
  expect(stored).toEqual(before);
  expect(state).toEqual({
    ...stored,
    version: 3,
    stage: { x: 7, y: 0, scale: 1 },
    rooms: {},
    nodes: [
      { text: 'old', id: expect.stringMatching(/^migrated-[a-z0-9]{8}$/), type: 'image' },
      null,
      5,
      { id: 'n1', type: 'note' },
    ],
  });
});
