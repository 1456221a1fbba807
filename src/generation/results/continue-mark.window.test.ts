/*
 * Checks how a result is refined: a registered tool puts a mark on the result, and a new generator
 * fed by that mark takes over what the result's record says. Before each test, a fresh project
 * gets generator `g`, with a photo, a light and a style going in and five results coming out. The
 * tool registered in the second test calls `meanwhile` before it makes its card, so a test can act
 * while the refinement is still under way.
 */
import { beforeEach, expect, test } from 'vitest';
import { KIND_TRAITS } from '../../canvas/cards/kind-traits';
import { beginCreationCapture, commitCreationCapture } from '../../canvas/editing/history/creation';
import { select } from '../../canvas/editing/selection/selection';
import { connect, graphStore, newGraphStore } from '../../canvas/graph/open-graph';
import { buildImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { undo } from '../../canvas/stage/history/history';
import { placeholderPicture } from '../../canvas/stage/media/pictures';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { nodes } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import { putCard } from '../../canvas/stage/test-canvas';
import { isTaken } from '../../canvas/stage/view/free-place';
import { view } from '../../canvas/stage/view/view';
import { openFreshProject, openProject, openTestNodes, toasts } from '../../canvas/test-nodes';
import { command } from '../../shell/keys/commands';
import { buildGeneratorGroup } from '../generator/generator-node';
import { startGeneration } from '../start-generation';
import { canContinueMark, continueMarkFromResult, registerMarkTool } from './continue-mark';

openTestNodes();
startGeneration();

// The mark made below is of this kind. A written record keeps just id and type, so a card built
// from one gets the place and size that `putCard` gives by default.
registerNodeKind({
  ...KIND_TRAITS.tool,
  type: 'tool',
  build: ({ id }) => putCard(id),
  write: ({ vdId: id, vdType: type }) => ({ id, type }),
});

/** What happens while the tool is being made. */
let meanwhile = () => {};

let result: CanvasNode;
let photo: CanvasNode;

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  // The last test leaves a hook that opens another project; without this reset it would run in
  // whatever test came next.
  meanwhile = () => {};
  photo = putCard('photo', 0, 0, 100, 100, 'image');
  putCard('light', 0, 200, 100, 100, 'light');
  putCard('style', 0, 400, 100, 100, 'image');
  buildGeneratorGroup({ id: 'g', type: 'generator', x: 300, params: { designMode: 'plan', batch: 2 } });
  const generationContext = {
    version: 1,
    generatorId: 'g',
    generationRunId: 'r1',
    cameraIndex: 1,
    cameraNumber: 2,
    refinementRound: 1,
    consistencyReferenceIds: [],
    paramsSnapshot: { designMode: 'plan', weather: '雪天' },
    engineId: 'volc',
  };
  // All five carry the same context, so they are results of one run for one camera. `result` is
  // overwritten on each turn and ends up as `e`.
  for (const id of ['a', 'b', 'c', 'd', 'e']) {
    const record = { id, type: 'image', x: 900, room: '书房', generationContext };
    result = buildImageNode(record, placeholderPicture());
  }
  afterMutation();
  // A stored record alone is not enough: `generationResultContext` answers null unless a line on
  // the port `source` comes from the generator that the record names.
  for (const id of ['a', 'b', 'c', 'd', 'e']) connect({ from: 'g', to: id, port: 'source', role: 'result' });
  connect({ from: 'photo', to: 'g', port: 'structure', role: 'source' });
  connect({ from: 'light', to: 'g', port: 'light', role: 'light' });
  connect({ from: 'style', to: 'g', port: 'style', role: 'style' });
  select(result);
});

// Has to stay ahead of the next test, which registers a tool that nothing here takes away again.
// Expecting false, not undefined, also proves that the command exists.
test('without a mark tool, nothing offers to refine a result', () => {
  expect([canContinueMark(result), command('continue-mark')?.when?.()]).toEqual([false, false]);
});

test('a result is refined by a mark tool on it and a generator that works as its own does; all else stays', async () => {
  registerMarkTool(async (marked, { label }) => {
    await Promise.resolve();
    meanwhile();
    // Begins after `meanwhile`, so that what the user did in between stays out of the step that
    // undoes the mark.
    const capture = beginCreationCapture();
    const mark = Object.assign(putCard('mark', 1600, 0, 320, 200, 'tool'), { vdToolKind: 'mark', vdLabel: label });
    connect({ from: marked.vdId, to: 'mark', port: 'image' });
    commitCreationCapture(capture);
    return mark;
  });
  const seen = view();
  // Whoever works on while the tool is being made keeps what he does.
  meanwhile = () => photo.x(77);
  expect(command('continue-mark')?.when?.()).toBe(true);
  const { mark, generator } = (await continueMarkFromResult(result)) ?? {};
  expect([selection(), mark?.vdLabel, photo.x(), view()]).toEqual([[mark], '继续标记 · 精修 2', 77, seen]);
  // The mark reaches from 1600 to 1600 + 320 = 1920, so the generator stands 86 to the right of
  // it, at the same height.
  expect(generator?.position()).toEqual({ x: 2006, y: 0 });
  // Weather and engine come from the result's record, as `g` was given neither. Round 1 becomes 2.
  // `d` belongs to the same run, yet the list of references must end after three.
  expect(generator).toMatchObject({
    vdRoom: '书房',
    vdStatusText: '第 2 轮精修 · 等待标记',
    vdParams: { designMode: 'plan', weather: '雪天', engineId: 'volc' },
    vdContinuationContext: {
      baseResultId: 'e',
      sourceGeneratorId: 'g',
      sourceGenerationRunId: 'r1',
      cameraNumber: 2,
      refinementRound: 2,
      consistencyReferenceIds: ['a', 'b', 'c'],
    },
  });
  const feeding = () =>
    graphStore()
      .serialize()
      .filter(({ to }) => to === generator?.vdId)
      .map(({ from, port, role }) => `${from} ${port} ${role}`);
  // The mark has taken the place of the photo, while light and style are carried over from `g`.
  expect(feeding()).toEqual(['mark structure source', 'light light light', 'style style style']);
  expect(toasts()).toEqual(['已创建第 2 轮精修分支 · 请继续标记后再生成']);
  const count = nodes.length;
  // Mark and generator are two steps, one node each; the photo stays at 77 after both.
  await undo();
  expect(nodes.length).toBe(count - 1);
  await undo();
  expect([nodes.length, photo.x()]).toEqual([count - 2, 77]);

  putCard('in its place', 2100, 100);
  afterMutation();
  const other = (await continueMarkFromResult(result))?.generator;
  // Should no generator be made, `other` is undefined and this fails, too, as undefined is not
  // false.
  expect(other && isTaken({ ...other.position(), ...other.size() }, other)).toBe(false);

  // The photo has neither a record nor a line into its port `source`, so nothing tells how it was
  // made.
  expect(await continueMarkFromResult(photo)).toBeNull();
  meanwhile = () => openProject('公寓');
  expect(await continueMarkFromResult(result)).toBeNull();
  expect(toasts().slice(-1)).toEqual(['这张图没有可继续精修的生成上下文']);
});
