/*
 * Sends edges through the graph of the open canvas, between Konva groups in a node list filled by
 * hand. The tests share that list, the graph and the registered kinds, so the later ones empty the
 * list and take a new graph before they connect anything. `connect`, `disconnect` and `reconnect`
 * let the node at an edge's end note what it gains or loses, while `restoreGraphEdges` and
 * `withdrawEdges` only move edges; the tool's marks show the difference.
 */
import Konva from 'konva';
import { expect, test, vi } from 'vitest';
import type { EdgeRecord } from '../../contract/canvas-state';
import { afterMutation } from '../stage/after-mutation';
import type { CanvasNode } from '../stage/canvas-node';
import { type NodeKind, registerNodeKind } from '../stage/node-kinds';
import { nodes } from '../stage/node-list';
import { collapsedProxyEdges } from './core';
import {
  connect,
  disconnect,
  followConnections,
  graphStore,
  newGraphStore,
  reconnect,
  restoreGraphEdges,
  startOpenGraph,
  withdrawEdges,
} from './open-graph';

// Without this, `afterMutation` in the first test would not reach the graph, and the edge of the
// removed node would stay.
startOpenGraph();

function put(id: string, type: string): CanvasNode {
  const sceneNode = Object.assign(new Konva.Group(), { vdId: id, vdType: type });
  nodes.push({ id, type, sceneNode });
  return sceneNode;
}

function edge(id: string, from: string, to: string, port: string) {
  return { id, from, to, port, role: 'flow' };
}

test('stored edges come back, and the ones that cannot are handed back to be kept', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  put('photo', 'image');
  put('facade', 'image');
  put('render', 'generator');
  newGraphStore();
  const good = edge('e1', 'photo', 'render', 'structure');
  const toUnknownKind = edge('e2', 'photo', 'hologram', 'source');
  const wrongPort = edge('e3', 'facade', 'render', 'params');

  // A damaged file can hold anything.
  const records = JSON.parse(JSON.stringify([null, 5, good, toUnknownKind, wrongPort]));
  // `null` and `5` fail `isRecord` and are dropped. `e2` is refused before the store is asked, as
  // `hologram` is not on the canvas; `e3` gets as far as `addEdge`, which throws, hence the single
  // warning.
  expect(restoreGraphEdges(records)).toEqual([toUnknownKind, wrongPort]);
  expect(graphStore().serialize()).toEqual([good]);
  expect(warn).toHaveBeenCalledExactlyOnceWith('[graph] 恢复连线失败', wrongPort, '端口类型不兼容');

  const style = edge('e4', 'facade', 'render', 'style');
  // The records are taken in order, so the second `style` finds the first one there and does not
  // count as refused.
  expect(restoreGraphEdges([good, style, style])).toEqual([]);
  expect(graphStore().serialize()).toEqual([good, style]);
  warn.mockRestore();

  nodes.shift();
  afterMutation();
  expect(graphStore().serialize()).toEqual([style]);
});

test('removed edges return to their places among the others, also when some of them are refused', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  nodes.length = 0;
  for (const id of 'abcdef') put(id, 'image');
  newGraphStore();
  for (const to of 'bcdef') connect(edge(`a${to}`, 'a', to, 'source'));
  const order = () => [...graphStore().edges.keys()].join(' ');
  const atStart = () => [...(graphStore().outgoing.get('a') ?? [])].join(' ');
  const removed = disconnect(({ id }) => ['ab', 'ad', 'ae'].includes(id));
  expect(order()).toBe('ac af');
  // In the meantime, something else has taken the only input of `d`.
  connect(edge('bd', 'b', 'd', 'source'));
  reconnect(removed);
  // `ad` is refused, yet `ae` still lands between `ac` and `af`, and `bd`, which came later, stays
  // last.
  expect([order(), atStart()]).toEqual(['ab ac ae af bd', 'ab ac ae af']);
  warn.mockRestore();
});

/** Stands in for a tool that works on the first picture connected to it, and on which each picture has marks. */
type Tool = CanvasNode & { marks: Record<string, string> };

const toolKind: NodeKind<Tool> = {
  type: 'tool',
  build: ({ id }) => Object.assign(put(id, 'tool'), { marks: {} }),
  write: ({ vdId: id }) => ({ id, type: 'tool' }),
  graph: {
    // The first picture stays the source. A mark starts empty again here, so a call for an edge
    // that merely returns would wipe it.
    inputAdded(tool, { from }) {
      tool.vdSourceId ||= from;
      tool.marks[from] = '';
    },
    // `marks` is replaced, not changed, so the old object stays whole for `putBack`. That brings
    // back the entire earlier state, which is why several losses must be undone last one first.
    inputRemoved(tool, { from }) {
      const { vdSourceId, marks } = tool;
      tool.marks = Object.fromEntries(Object.entries(marks).filter(([id]) => id !== from));
      if (vdSourceId === from) tool.vdSourceId = Object.keys(tool.marks)[0];
      return { putBack: (again) => Object.assign(again, { vdSourceId, marks }) };
    },
  },
};

test('a node hears of each input, and gets back what it lost with it, also when it has been made anew', () => {
  registerNodeKind(toolKind);
  nodes.length = 0;
  newGraphStore();
  for (const id of 'abc') put(id, 'image');
  const build = () => toolKind.build({ id: 'tool', type: 'tool' }, { deferMedia: true }) as Tool;
  let tool = build();
  const told: string[] = [];
  const stop = followConnections((ends) => told.push([...ends].map(({ vdId }) => vdId).join(' ')));
  const state = () => [tool.vdSourceId, Object.keys(tool.marks).join('')];

  for (const from of 'abc') connect({ id: from, from, to: 'tool' });
  // The entries run in order: the repeated edge answers null and tells nobody, so three messages
  // remain, and `splice` empties the list for the next check.
  expect([connect({ from: 'a', to: 'tool' }), state(), told.splice(0)]).toEqual([
    null,
    ['a', 'abc'],
    ['a tool', 'b tool', 'c tool'],
  ]);
  tool.marks.a = 'a lamp here';
  const removed = disconnect(({ id }) => id !== 'c');
  expect([state(), told.splice(0)]).toEqual([['c', 'c'], ['a tool b']]);
  const late = disconnect(() => true);
  expect([state(), told.splice(0)]).toEqual([[undefined, ''], ['c tool']]);

  nodes.pop();
  tool = build();
  // The later loss goes back first. The other way round, the state with `c` alone would overwrite
  // the one with all three marks.
  reconnect(late);
  reconnect(removed);
  expect([state(), tool.marks.a, told]).toEqual([['a', 'abc'], 'a lamp here', ['c tool', 'a tool b']]);
  expect([...graphStore().edges.keys()].join('')).toBe('abc');
  stop();
});

test('while the card of a group stands in for a picture, a tool keeps the marks on it', () => {
  registerNodeKind(toolKind);
  nodes.length = 0;
  newGraphStore();
  for (const id of 'abc') put(id, 'image');
  const tool = toolKind.build({ id: 'tool', type: 'tool' }, { deferMedia: true }) as Tool;
  connect({ id: 'ab', from: 'a', to: 'b' });
  connect({ id: 'bt', from: 'b', to: 'tool' });
  connect({ id: 'ct', from: 'c', to: 'tool' });
  tool.marks.b = 'a lamp here';

  const before = graphStore().serialize();
  const members = ['a', 'b'];
  put('card', 'collapsed');
  const isInside = ({ from, to }: EdgeRecord) => members.includes(from) || members.includes(to);
  withdrawEdges(isInside);
  // `ab` lies inside the group and gets no substitute; `bt` becomes an edge from the card to the
  // tool.
  expect(restoreGraphEdges(collapsedProxyEdges(before, members, 'card'))).toEqual([]);
  expect([
    graphStore()
      .serialize()
      .map(({ from, to }) => from + to),
    tool.marks.b,
  ]).toEqual([['ctool', 'cardtool'], 'a lamp here']);
  withdrawEdges(({ from }) => from === 'card');
  expect(restoreGraphEdges(before)).toEqual([]);
  // Compared as sets, because no places were passed: `ab` and `bt` now stand behind `ct`, which
  // never left.
  expect([new Set(graphStore().serialize()), tool.marks.b]).toEqual([new Set(before), 'a lamp here']);
});

test('a node that cannot take note of its inputs holds up no edge', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const fail = () => {
    throw new Error('this node is broken');
  };
  registerNodeKind({ ...toolKind, graph: { inputAdded: fail, inputRemoved: fail } });
  nodes.length = 0;
  newGraphStore();
  put('a', 'image');
  put('tool', 'tool');
  connect({ id: 'a', from: 'a', to: 'tool' });
  expect(graphStore().edges.size).toBe(1);
  reconnect(disconnect(() => true));
  // One error comes from `connect` and one from `disconnect`. The failed `inputRemoved` left
  // nothing to put back, so `reconnect` adds no third.
  expect([graphStore().edges.size, log.mock.calls.length]).toEqual([1, 2]);
  log.mockRestore();
});
