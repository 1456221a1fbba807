import Konva from 'konva';
import { expect, test, vi } from 'vitest';
import { afterMutation } from '../engine/after-mutation';
import { nodes } from '../engine/node-list';
import { graphStore, newGraphStore, removeEdges, restoreEdges, startGraph } from './open-graph';

startGraph();

function put(id: string, type: string): void {
  nodes.push({ id, type, sceneNode: Object.assign(new Konva.Group(), { vdId: id, vdType: type }) });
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
  expect(restoreEdges(records)).toEqual([toUnknownKind, wrongPort]);
  expect(graphStore().serialize()).toEqual([good]);
  expect(warn).toHaveBeenCalledExactlyOnceWith('[graph] 恢复连线失败', wrongPort, '端口类型不兼容');

  const style = edge('e4', 'facade', 'render', 'style');
  expect(restoreEdges([good, style, style])).toEqual([]);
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
  restoreEdges([...'bcdef'].map((to) => edge(`a${to}`, 'a', to, 'source')));
  const order = () => [...graphStore().edges.keys()].join(' ');
  const removed = removeEdges(({ id }) => ['ab', 'ad', 'ae'].includes(id));
  expect(order()).toBe('ac af');
  // In the meantime, something else has taken the only input of `d`.
  restoreEdges([edge('bd', 'b', 'd', 'source')]);
  const back = removed.map(({ item }) => item);
  expect(restoreEdges(back, removed)).toEqual([back[1]]);
  expect(order()).toBe('ab ac ae af bd');
  warn.mockRestore();
});
