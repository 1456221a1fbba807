/*
 * Checks what the traits of the node kinds mean for the graph: whether a node takes part, which
 * ports it shows, which types it offers and whether it feeds pictures. All kinds in `KIND_TRAITS`
 * are registered while the module loads, before any test body asks about them. The nodes are bare
 * Konva shapes carrying only the fields set by `nodeOf`.
 */
import Konva from 'konva';
import { expect, test } from 'vitest';
import { KIND_TRAITS } from '../cards/kind-traits';
import {
  graphNodeEligible,
  graphNodeHasInput,
  graphNodeHasOutput,
  graphNodePortTypes,
  isMediaConnectionSource,
} from '../graph/node-ports';
import type { CanvasNode } from '../stage/canvas-node';
import { registerNodeKind } from '../stage/node-kinds';

const MEDIA = 'media';

function nodeOf(kind: string, shape: Konva.Group | Konva.Image = new Konva.Group()): CanvasNode {
  // 'tool mark' gives the type 'tool' and the tool kind 'mark'; 'image' leaves the tool kind
  // undefined.
  const [vdType = '', vdToolKind] = kind.split(' ');
  return Object.assign(shape, { vdId: kind, vdType, vdToolKind });
}

// The real traits are used, with the least `build` and `write` that a registration needs.
for (const [type, traits] of Object.entries(KIND_TRAITS)) {
  registerNodeKind({ ...traits, type, build: ({ id }) => nodeOf(id), write: ({ vdId: id }) => ({ id, type }) });
}

test.each([
  // kind, on the graph, input shown, output shown, types offered, feeds pictures
  ['image', true, true, true, [MEDIA], false],
  ['variant', true, false, true, [MEDIA], true],
  ['param', true, false, true, ['params'], false],
  ['tool mark', true, true, true, [MEDIA, 'prompt'], true],
  ['tool reverse', true, true, true, ['prompt'], true],
  ['tool chat', true, true, true, ['prompt'], true],
  ['softplant', true, true, true, [MEDIA], false],
  ['collapsed', true, true, true, [MEDIA, 'params', 'material', 'light', 'soft', 'prompt'], true],
  ['compare', true, true, false, [], false],
  ['note', false, false, false, [], false],
  ['unheard-of', false, true, true, [], false],
])('%s', (kind, eligible, input, output, types, feeds) => {
  const node = nodeOf(kind);
  expect([graphNodeEligible(node), graphNodeHasInput(node), graphNodeHasOutput(node)]).toEqual([
    eligible,
    input,
    output,
  ]);
  expect(graphNodePortTypes(node, 'out')).toEqual(types);
  expect(isMediaConnectionSource(node)).toBe(feeds);
});

test('a plain picture feeds pictures, and nothing does not; a tool takes what its kind takes', () => {
  // The shape decides here: the same kind on a `Konva.Group` does not feed pictures, as the
  // 'image' row above expects.
  expect(isMediaConnectionSource(nodeOf('image', new Konva.Image({ image: undefined })))).toBe(true);
  expect(isMediaConnectionSource(null)).toBe(false);
  // The direction matters: going out, this same tool offers only 'prompt'.
  expect(graphNodePortTypes(nodeOf('tool chat'), 'in')).toEqual([MEDIA, 'params', 'material']);
});
