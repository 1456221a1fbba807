import Konva from 'konva';
import { expect, test, vi } from 'vitest';
import { afterMutation } from '../engine/after-mutation';
import { nodes } from '../engine/node-list';
import { graphStore, newGraphStore, restoreEdges, startGraph } from './open-graph';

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
