/*
 * Asks the port functions about bare objects with just a type, a tool kind and a class name, first
 * through a table with one row of answers per kind, then for cases that the table does not reach.
 */
import { expect, test } from 'vitest';
import {
  graphNodeEligible,
  graphNodeHasInput,
  graphNodeHasOutput,
  graphNodePortTypes,
  isMediaConnectionSource,
} from './node-ports';

const MEDIA = 'media';

test.each([
  // kind, on the graph, input shown, output shown, types offered, feeds pictures
  ['image', true, true, true, [MEDIA], true],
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
  // `tool mark` becomes the type `tool` with the tool kind `mark`; a single word leaves the tool
  // kind undefined.
  const [vdType = '', vdToolKind] = kind.split(' ');
  const node = { vdType, vdToolKind, getClassName: () => (vdType === 'image' ? 'Image' : 'Group') };
  // For `unheard-of` no definition is found, and `undefined !== 0` makes both sides count as
  // shown; only the first answer keeps such a node out of the graph.
  expect([graphNodeEligible(node), graphNodeHasInput(node), graphNodeHasOutput(node)]).toEqual([
    eligible,
    input,
    output,
  ]);
  expect(graphNodePortTypes(node, 'out')).toEqual(types);
  expect(isMediaConnectionSource(node)).toBe(feeds);
});

test('a group of the type image is no plain picture, and nothing is no source', () => {
  expect(isMediaConnectionSource({ vdType: 'image', getClassName: () => 'Group' })).toBe(false);
  expect(isMediaConnectionSource(null)).toBe(false);
  expect(graphNodePortTypes({ vdType: 'tool', vdToolKind: 'chat', getClassName: () => 'Group' }, 'in')).toEqual([
    MEDIA,
    'params',
    'material',
  ]);
});
