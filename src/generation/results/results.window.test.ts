/*
 * Checks how results of a generator are told apart, grouped and named, on a canvas with real nodes
 * and lines. Each test starts from three photographs that feed the generator `g`, so `photo 2` is
 * the picture of camera 2. `result` puts a made picture behind `g` with a stored context, and
 * `mark` puts a tool that refines a result. The sibling tests then compare ids in order, as the
 * order decides which results fall under the limit of three. The last test reads the labels of
 * marks after `afterMutation`.
 */
import { beforeEach, expect, test } from 'vitest';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect, disconnect, newGraphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { buildImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { undo } from '../../canvas/stage/history/history';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { nodeById } from '../../canvas/stage/node-list';
import { putCard } from '../../canvas/stage/test-canvas';
import { openFreshProject, openTestNodes } from '../../canvas/test-nodes';
import { buildGeneratorGroup } from '../generator/generator-node';
import { startGeneration } from '../start-generation';
import { generationResultContext } from './generation-context';
import { type MarkTool, refinementBranchToken } from './refinement';
import { refinementSiblingNodes, rerollSiblingNodes } from './siblings';

openTestNodes();
startGeneration();

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  for (let place = 0; place < 3; place += 1) picture(`photo ${place}`);
  buildGeneratorGroup({ id: 'g', type: 'generator' });
  afterMutation();
  for (let place = 0; place < 3; place += 1) connect({ from: `photo ${place}`, to: 'g', port: 'structure' });
});

/**
 * Callers run `afterMutation` before they connect the picture. Fields of `record` come last, so
 * they can also replace `id` and `type`.
 */
function picture(id: string, record: object = {}): CanvasNode {
  return buildImageNode({ id, type: 'image', ...record }, placeholderPicture());
}

/** A result of a generator: of one of its cameras, made at a time, by a mark tool or not. */
function result(id: string, { camera = 0, run = 'r1', at = 0, mark = '', ...record }: Record<string, unknown> = {}) {
  // `at` counts milliseconds from the start of 2026: 60_000 gives 00:01. ISO texts of this form
  // sort as their times do, on which the order within a run relies.
  const createdAt = new Date(Date.UTC(2026, 0, 1) + Number(at)).toISOString();
  const sourceNodeId = `photo ${camera}`;
  const context = { version: 1, generatorId: 'g', generationRunId: run, cameraIndex: camera, sourceNodeId, createdAt };
  const node = picture(id, {
    ...record,
    generationContext: { ...context, markNodeId: mark, consistencyReferenceIds: [] },
  });
  afterMutation();
  // Only nodes with a line from `g` into them by the port `source` are candidates for a group.
  connect({ from: 'g', to: id, port: 'source', role: 'result' });
  return node;
}

test('a result knows how it was made as long as it is connected to its generator', () => {
  const node = result('a', { camera: 2 });
  expect(generationResultContext(node)).toMatchObject({ cameraIndex: 2, legacy: false });
  disconnect(({ to }) => to === 'a');
  expect(generationResultContext(node)).toBeNull();
  // The line comes back without its role, and the stored context counts again.
  connect({ from: 'g', to: 'a', port: 'source' });
  expect(generationResultContext(node)?.cameraIndex).toBe(2);
  expect(generationResultContext(nodeById('photo 0'))).toBeNull();

  // What the user brought in is never made anew, whatever they connect it with.
  const own = picture('own');
  afterMutation();
  connect({ from: 'g', to: 'own', port: 'source' });
  expect(generationResultContext(own)).toBeNull();
});

// Names count cameras from 1 and the index from 0, so camera 3 is index 2. With three photographs,
// camera 7 gives index 3 and no source; a name without a number gives index 0.
test.each([
  ['奶油风 · 机位 3', 2, 'photo 2'],
  ['奶油风 · 机位 7', 3, ''],
  ['奶油风', 0, 'photo 0'],
  ['彩平图 · 极简灰白 · 楼层 2F', 1, 'photo 1'],
])('of an older result called %s, the camera is found by its name', (label, cameraIndex, sourceNodeId) => {
  // The digits in the id are milliseconds since 1970, from which the expected `createdAt` follows.
  const node = picture('n1767225600000abcd', { label });
  afterMutation();
  connect({ from: 'g', to: node.vdId, port: 'source', role: 'result' });
  expect(generationResultContext(node)).toMatchObject({
    legacy: true,
    cameraIndex,
    sourceNodeId,
    createdAt: '2026-01-01T00:00:00.000Z',
  });
});

test('the next picture of a group goes with the locked ones first, then with those of other cameras', async () => {
  const node = result('a', { camera: 0 });
  result('same camera', { camera: 0, at: 1 });
  result('third', { camera: 2, at: 9 });
  result('second', { camera: 1, at: 5 });
  result('another run', { run: 'r2', camera: 1 });
  result('locked', { camera: 0, at: 99, confirmed: true });
  const siblings = () => rerollSiblingNodes(node, generationResultContext(node)).map(({ vdId }) => vdId);
  // What is refined was chosen among its versions.
  const refined = () => {
    const context = generationResultContext(node);
    return context ? refinementSiblingNodes(node, context).map(({ vdId }) => vdId) : [];
  };
  // First the siblings: the locked one leads in spite of its late time, then other cameras by
  // time, 5 before 9, and `same camera` falls out as the fourth. Then the refined ones: `locked`
  // and `same camera` begin at `photo 0`, as `a` does, and are left out.
  const all = [
    ['locked', 'second', 'third'],
    ['second', 'third'],
  ];
  expect([siblings(), refined()]).toEqual(all);
  setSelection(['locked', 'second', 'third', 'g'].flatMap((id) => nodeById(id) ?? []));
  toggleCollapseSelection();
  expect([siblings(), refined()]).toEqual(all);
  await undo();
  deleteNodes(new Set(['locked', 'second']));
  // With two gone, there is room for the one of the same camera, still behind the other camera.
  expect(siblings()).toEqual(['third', 'same camera']);
});

// Distances of 60_000 and 600_000 are within the limit of 1_200_000, 3_600_000 is not. The nearest
// comes first.
test('without a run, pictures of the same quarter of an hour belong together', () => {
  const node = result('a', { run: '', at: 0 });
  result('much later', { run: '', at: 3_600_000 });
  result('later', { run: '', at: 600_000 });
  result('soon', { run: '', at: 60_000 });
  expect(rerollSiblingNodes(node, generationResultContext(node)).map(({ vdId }) => vdId)).toEqual(['soon', 'later']);
});

/** A tool on which the user marks what is to change in a result. */
function mark(id: string, parent: string): MarkTool {
  const tool: MarkTool = putCard(id, 0, 0, 100, 100, 'tool');
  Object.assign(tool, { vdToolKind: 'mark', vdRefinementParentResultId: parent });
  return tool;
}

test('marks are called by their place among those that refine one another, whatever happens around them', () => {
  result('a');
  // Two marks refine `a`, so they part into A and B. `b` was made by `m1` and has one mark, so
  // `m3` takes over the A and is in round 2.
  const [first, second] = [mark('m1', 'a'), mark('m2', 'a')];
  result('b', { mark: 'm1' });
  const third = mark('m3', 'b');
  const next = buildGeneratorGroup({ id: 'next', type: 'generator', status: '第 2 轮精修 · 等待标记' });
  afterMutation();
  connect({ from: 'm3', to: 'next', port: 'structure' });
  afterMutation();
  const names = () => [first, second, third].map(({ vdToolLabel = '' }) => vdToolLabel.replace('继续标记 · 精修 ', ''));
  expect(names()).toEqual(['A1', 'B1', 'A2']);

  // Now `b` is refined in two ways as well. A letter is there already, so the new ones are small:
  // `Aa2` and `Ab2`.
  const fourth = mark('m4', 'b');
  afterMutation();
  expect([...names(), fourth.vdToolLabel]).toEqual(['A1', 'B1', 'Aa2', '继续标记 · 精修 Ab2']);
  // `a` keeps one mark, so its letter goes. `b` still names `m1`, which is no longer found, so the
  // chain of `m3` begins with itself and its round falls from 2 to 1, as does that of the
  // generator behind it.
  deleteNodes(new Set(['m1', 'm4']));
  afterMutation();
  expect(names().slice(1)).toEqual(['1', '1']);
  expect(next.vdStatusText).toBe('第 1 轮精修 · 等待标记');
  // Index 26 is counted as 27: the last letter is A, and 1 is left for another A. Index 701 ends
  // the pairs with ZZ.
  expect([25, 26, 27, 701, 702].map((index) => refinementBranchToken(index))).toEqual(['Z', 'AA', 'AB', 'ZZ', 'AAA']);
});
