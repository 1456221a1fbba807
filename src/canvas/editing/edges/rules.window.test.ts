/*
 * Small stand-alone nodes are connected to each other to pin down which input an edge lands at,
 * when it is refused, and what a node then names as its source. The nodes carry only the few
 * fields set by put, which also builds them again when a deletion is undone. Edges are made one
 * after another on the same target, so each result depends on the inputs that the earlier ones
 * have filled. The last tests go through the undo history and watch vdSourceId follow the edges.
 */
import Konva from 'konva';
import { beforeEach, expect, test } from 'vitest';
import { KIND_TRAITS } from '../../cards/kind-traits';
import { freePicturePort, graphConnectionPorts } from '../../graph/connection-rules';
import { PORT } from '../../graph/core';
import { createGraphEdge, removeEdges } from '../../graph/edge-changes';
import { graphNodeEligible, isMediaConnectionSource } from '../../graph/node-ports';
import { connect, graphStore, newGraphStore } from '../../graph/open-graph';
import type { CanvasNode } from '../../stage/canvas-node';
import { undo } from '../../stage/history/history';
import { registerNodeKind } from '../../stage/node-kinds';
import { nodes } from '../../stage/node-list';
import { layers } from '../../stage/stage';
import { openFreshProject, openTestNodes } from '../../test-nodes';
import { beginCreationCapture, commitCreationCapture } from '../history/creation';
import { deleteNodes } from '../history/deletion';

openTestNodes();
beforeEach(() => {
  openFreshProject();
  newGraphStore();
});

/** Puts a node there, such as a `tool mark`: that is its id, too, after what may stand before a colon. */
function put(id: string): CanvasNode {
  // From a:image comes the type image without a detail; tool mark gives the type tool and the
  // detail mark.
  const [vdType = '', detail] = (id.split(':')[1] ?? id).split(' ');
  const shape = vdType === 'image' ? new Konva.Image({ image: undefined }) : new Konva.Group();
  // The detail is stored both as the tool kind and as the design mode, so that one notation serves
  // tools and generators.
  const node = Object.assign(shape, { vdId: id, vdType, vdToolKind: detail, vdParams: { designMode: detail } });
  layers().main.add(node);
  nodes.push({ id, type: vdType, sceneNode: node });
  return node;
}

for (const [type, traits] of Object.entries(KIND_TRAITS)) {
  if (type === 'image') continue;
  // Building by id alone is enough here, since put reads type and detail from it.
  registerNodeKind({ ...traits, type, build: ({ id }) => put(id), write: ({ vdId: id }) => ({ id, type }) });
}

const pictures = ['a:image', 'b:image', 'c:image', 'd:image', 'e:image', 'f:image', 'g:image'];

// Of seven pictures, a generator takes four as structure and the fifth as style, and refuses the
// rest; with plan, five are structure and the sixth is style. The same picture given three times
// lands once at each of the two inputs, then nowhere.
test.each([
  // The inputs at which each source lands, in this order.
  ['generator', pictures, ['structure', 'structure', 'structure', 'structure', 'style', null, null]],
  ['generator plan', pictures, ['structure', 'structure', 'structure', 'structure', 'structure', 'style', null]],
  ['generator', ['image', 'image', 'image'], ['structure', 'style', null]],
  [
    'generator',
    ['param', 'light', 'material', 'tool chat', 'tool reverse'],
    ['params', 'light', 'material', 'prompt', null],
  ],
  ['generator', ['tool inpaint', 'collapsed', 'soft', 'layout', 'note'], ['structure', 'structure', null, null, null]],
  [
    'tool inpaint',
    ['a:image', 'b:image', 'c:image', 'tool chat', 'param', 'light'],
    ['image', null, null, null, null, null],
  ],
  ['tool mark', pictures, ['image', 'image', 'image', 'image', null, null, null]],
  ['softplant', [...pictures.slice(0, 2), 'param'], ['source', 'product', 'params']],
  ['layout', [...pictures.slice(0, 2), 'soft', 'o:soft', 'compare'], ['media', 'media', 'soft', 'soft', null]],
  ['compare', pictures.slice(0, 3), ['a', 'b', null]],
  ['image', ['generator', 'variant'], ['source', null]],
  ['variant', ['image'], [null]],
  [
    'collapsed',
    ['a:image', 'b:image', 'a:image', 'param', 'light', 'tool reverse'],
    ['source', 'source', 'structure', 'params', 'light', 'prompt'],
  ],
])('%s takes what it can use, the best input first', (target, sources, ports) => {
  const to = put(target);
  // A source that is listed twice must be one node, or its second edge would not count as a
  // repetition.
  const nodeOf = new Map([...new Set(sources)].map((id) => [id, put(id)]));
  const landed = sources.map((id) => createGraphEdge(nodeOf.get(id) ?? to, to)?.port ?? null);
  expect(landed).toEqual(ports);
});

const anyPicture = { accept: isMediaConnectionSource };

// With a rule for pictures alone, cover stays empty and the param is refused, although inputs for
// both are declared.
test.each([
  ['in their order', undefined, ['cover', 'pictures', 'pictures', null, 'colours']],
  ['by its own rules', [{ port: 'pictures', ...anyPicture }], ['pictures', 'pictures', null, null, null]],
])('a kind that the graph has never heard of brings its ports, which are filled %s', (_, rules, ports) => {
  const inputs = [
    { id: 'cover', type: PORT.MEDIA },
    { id: 'pictures', type: PORT.MEDIA, max: 2 },
    { id: 'colours', type: PORT.PARAMS },
  ];
  registerNodeKind({
    type: 'moodboard',
    build: ({ id }) => put(id),
    write: ({ vdId: id }) => ({ id, type: 'moodboard' }),
    graph: {
      ports: { title: '情绪板', inputs, outputs: [{ id: 'out', type: PORT.MEDIA }] },
      ...(rules && { rules }),
      feedsMedia: true,
    },
  });
  const board = put('moodboard');
  // The free port named beforehand has to be the one where the first picture then lands.
  expect([graphNodeEligible(board), freePicturePort(board)]).toEqual([true, ports[0]]);
  const sources = [...pictures.slice(0, 4), 'param'].map(put);
  expect(sources.map((source) => createGraphEdge(source, board)?.port ?? null)).toEqual(ports);
  // Under its own rules the board counts as full even though cover is empty, as no rule leads
  // there.
  expect(freePicturePort(board)).toBeNull();
  expect(createGraphEdge(board, put('generator'))?.port).toBe('structure');
});

test('a named input is taken as far as the node has room, and nothing closes a circle', () => {
  const [a, b, tool, mark, generator] = [
    put('a:image'),
    put('b:image'),
    put('tool inpaint'),
    put('tool mark'),
    put('generator'),
  ];
  // The inpaint tool has room for one picture, so b is refused. The mark tool takes b as well, but
  // not a second time, though it has room for more.
  expect([tool, mark].map((to) => [a, b, b].map((from) => createGraphEdge(from, to, 'flow', 'image')?.port))).toEqual([
    ['image', undefined, undefined],
    ['image', 'image', undefined],
  ]);
  createGraphEdge(generator, a);
  expect(graphConnectionPorts(a, generator)).toEqual([]);
  expect(graphConnectionPorts(a, a)).toEqual([]);
  // A port that is asked for by name fails with an error here, where the list of possible ports is
  // merely empty.
  expect(() => createGraphEdge(a, generator, 'flow', 'structure')).toThrow('连接会形成循环');
  // b is on no circle, so only the unknown port can be the reason.
  expect(() => createGraphEdge(b, generator, 'flow', 'lens')).toThrow('端口类型不兼容');
});

test('a tool works on the picture that is connected to it, also after another one was disconnected or deleted', async () => {
  const [a, b, tool] = [put('a:image'), put('b:image'), put('tool inpaint')];
  // Beginning and committing without a wait between them lets the capture find the new edge by
  // itself and make it one undo step.
  const connectAsStep = (from: CanvasNode) => {
    const capture = beginCreationCapture();
    createGraphEdge(from, tool);
    commitCreationCapture(capture);
  };
  connectAsStep(a);
  expect(removeEdges(() => true)).toBe(1);
  expect(tool.vdSourceId).toBe('');
  connectAsStep(b);
  deleteNodes(new Set([b.vdId]));
  connectAsStep(a);
  const seen = [tool.vdSourceId];
  // The five undos take back, in turn, connecting a, deleting b, connecting b, disconnecting a and
  // connecting a for the first time.
  for (let steps = 0; steps < 5; steps += 1) {
    await undo();
    seen.push(tool.vdSourceId);
  }
  expect(seen).toEqual(['a:image', '', 'b:image', '', 'a:image', '']);
});

test('a result still names the generator that was deleted, but not the one that it was disconnected from', async () => {
  const [generator, result] = [put('generator'), put('image')];
  // The source is written by hand because connect is called directly here, with no step of its own
  // to undo.
  result.vdSourceId = generator.vdId;
  connect({ from: generator.vdId, to: result.vdId, role: 'result' });
  deleteNodes(new Set([generator.vdId]));
  // Deleting the generator removes the edge too, but the result keeps the name; disconnecting,
  // further down, empties it.
  expect(result.vdSourceId).toBe('generator');
  await undo();
  removeEdges(() => true);
  expect(result.vdSourceId).toBe('');
  await undo();
  expect([result.vdSourceId, graphStore().edges.size]).toEqual(['generator', 1]);
});
