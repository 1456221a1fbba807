/*
 * Builds small canvases of photographs, generators and tools, makes workflows from their ids and
 * runs them, with a test engine answering the orders. Each test starts from a fresh project and an
 * empty graph, puts its nodes there by id, and then checks edges, step results, notices or the
 * number of orders. The engine is shared by the tests: `fates` holds the answers to the next
 * orders, one for each, and an order without one brings a picture. Since `calls` lists what was
 * really ordered, it shows whether a run has kept to what `picturesAhead` announced.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { buildCard, cardRecord } from '../../canvas/cards/card';
import { setSelection } from '../../canvas/editing/selection/selection';
import { connect, graphStore, newGraphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { isGroupNode } from '../../canvas/kinds/groups/group-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { clearScene } from '../../canvas/stage/clearing';
import { nodeKind, registerNodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { cancelNodeWork } from '../../canvas/stage/node-work/node-work';
import { selection } from '../../canvas/stage/selection';
import { fastVisualNodeRect, middleOf, sharedBox } from '../../canvas/stage/view/boxes';
import { openFreshProject, openProject, openTestNodes, putNode, toasts } from '../../canvas/test-nodes';
import { changeParams } from '../../generation/controls/edits';
import { isGeneratorNode } from '../../generation/generator/generator-node';
import { startGeneration } from '../../generation/start-generation';
import { putGenerator, putPhotograph } from '../../generation/test-photographs';
import { openTestEngine, picture, refusal } from '../../orders/test-engine';
import { createToolNode } from '../../tools/create-tool';
import { startTools } from '../../tools/start-tools';
import { createLayoutWorkflowFromIds, createRenderWorkflowFromIds, createSoftWorkflowFromIds } from './make-workflows';
import { runWorkflowByIds } from './run-workflow';
import { runGeneratorById, runUpscaleByIds } from './single-runs';
import { picturesAhead, workflowNodeDescriptor } from './workflow-steps';

const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();
startTools();

beforeEach(() => {
  openFreshProject();
  newGraphStore();
});

/**
 * Lays them out in rows of three, 400 apart: `photo 7` comes to x 400 and y 800. They are put one
 * after the other, so the ids come back in the order in which the nodes joined the canvas. Where
 * `rooms` is shorter than `count`, the rest are in no room.
 */
async function putPhotographs(count: number, rooms: readonly string[] = []): Promise<string[]> {
  const ids = Array.from({ length: count }, (_, place) => `photo ${place}`);
  for (const [place, id] of ids.entries()) {
    await putPhotograph({ id, x: (place % 3) * 400, y: Math.floor(place / 3) * 400, room: rooms[place] });
  }
  return ids;
}

/**
 * Answers with the ids that the edges come from, in the order in which the edges were added. Tests
 * compare that order too, so it matters which source is connected first.
 */
const edgesTo = (id: string) => [...graphStore().edges.values()].filter(({ to }) => to === id).map(({ from }) => from);
const sourcesOf = (ids: readonly string[]) => ids.map((id) => edgesTo(id).length);

test('photographs get as many generators as they need, which cover nothing and have the settings asked for', async () => {
  const photographs = await putPhotographs(9);
  await putNode({ id: 'note', type: 'note' });
  const made = createRenderWorkflowFromIds([...photographs, 'photo 0', 'note', 'gone'], {
    size: '4K',
    styleId: 'wabi',
  });
  // Of the twelve ids, the second `photo 0`, the note and the missing node drop out. The nine left
  // are split by four: 4, 4 and 1.
  expect([made.sourceCount, made.batchCount, sourcesOf(made.generatorIds)]).toEqual([9, 3, [4, 4, 1]]);
  expect(edgesTo(made.generatorIds[1] ?? '')).toEqual(photographs.slice(4, 8));
  expect(selection().map(({ vdId }) => vdId)).toEqual(made.generatorIds);
  expect(toasts()).toEqual(['Copilot 已创建 3 个生成批次 · 共接入 9 张图片']);
  const generators = made.generatorIds.flatMap((id) => nodeById(id) ?? []);
  // The first one faces them: however many pictures will come beside it, they go on below.
  const middles = photographs.flatMap((id) => nodeById(id) ?? []).map((node) => middleOf(node).y);
  const average = middles.reduce((sum, y) => sum + y, 0) / middles.length;
  // Cut down to one and compared with a list, so that having no generator at all fails here too
  // instead of passing unnoticed.
  expect(generators.slice(0, 1).map((node) => Math.abs(middleOf(node).y - average) < 2)).toEqual([true]);
  for (const generator of generators) {
    expect(generator.vdParams).toMatchObject({ size: '4K', styleId: 'wabi' });
    // The others include the generators made along with this one, so the batches may not cover
    // each other either.
    const others = canvasNodes().filter((node) => node !== generator);
    expect(others.filter((node) => sharedBox(fastVisualNodeRect(node), fastVisualNodeRect(generator)))).toEqual([]);
  }
  expect(() => createRenderWorkflowFromIds(['note'])).toThrow('没有可用的图片节点');
});

/** Stand for the nodes of books and furnishing. */
for (const [type, output] of [
  ['soft', 'soft'],
  ['layout', 'pages'],
] as const) {
  // `createSoftWorkflowFromIds` and `createLayoutWorkflowFromIds` need these kinds to be
  // registered before they can put such nodes. Plain cards will do, as only edges and rooms are
  // looked at.
  registerNodeKind({
    type,
    build: ({ room, ...record }) =>
      buildCard(record, { width: 400, height: 408, fields: { vdRoom: `${room}` }, face: () => [] }),
    write: (node) => ({ ...cardRecord(node as never), type, room: node.vdRoom }),
    create: { label: output },
  });
}

test('what furnishes rooms is listed by room, eight pictures at a time; a book takes the pictures and the lists', async () => {
  const photographs = await putPhotographs(
    11,
    Array.from({ length: 11 }, (_, place) => (place % 5 ? '客厅' : '主卧')),
  );
  const { softIds, batchCount } = await createSoftWorkflowFromIds(photographs);
  // Places 0, 5 and 10 are in 主卧, the other eight in 客厅. Neither room has more than eight, so one
  // list for each is enough, and the room met first comes first.
  expect([batchCount, sourcesOf(softIds), softIds.map((id) => nodeById(id)?.vdRoom)]).toEqual([
    2,
    [3, 8],
    ['主卧', '客厅'],
  ]);
  const { layoutId } = await createLayoutWorkflowFromIds(photographs.slice(0, 2), softIds);
  expect(edgesTo(layoutId)).toEqual(['photo 0', 'photo 1', ...softIds]);
  // A photograph offered as a list does not count as furnishing, and with no pictures given there
  // is nothing left for a book.
  await expect(createLayoutWorkflowFromIds([], ['photo 0'])).rejects.toThrow('没有可用于排版的图片或软装数据');
});

test('photographs in no room are listed by the rooms that they are called by', async () => {
  const labels = ['客厅 1', '主卧', '客厅看餐厅', 'IMG_4312'];
  for (const [place, label] of labels.entries()) await putPhotograph({ id: label, label, x: place * 400 });
  // The room it was given decides, not its label: it joins 主卧 although it is called like a camera
  // file.
  await putPhotograph({ id: 'assigned', label: 'IMG_4313', y: 400, room: '主卧' });
  const { softIds } = await createSoftWorkflowFromIds([...labels, 'assigned']);
  // 客厅看餐厅 goes with the room it names first. What names no room gets a list of its own instead of
  // being dropped.
  expect(softIds.map(edgesTo)).toEqual([['客厅 1', '客厅看餐厅'], ['主卧', 'assigned'], ['IMG_4312']]);
});

test('each node works from what the one before it has made; what waits for the user and what has failed is told', async () => {
  const first = await putGenerator(1, { batch: 2 });
  const second = nodeKind('generator')?.build(
    { id: 'second', type: 'generator', params: first.vdParams },
    { deferMedia: true },
  );
  const mark = createToolNode('mark', nodeById('camera 0'));
  const third = nodeKind('generator')?.build(
    { id: 'third', type: 'generator', params: first.vdParams },
    { deferMedia: true },
  );
  await Promise.all([second, third]);
  afterMutation();
  connect({ from: 'generator', to: 'second', port: 'structure' });
  connect({ from: mark.vdId, to: 'third', port: 'structure' });
  const told: string[] = [];
  // Alone, `second` counts 0, because `generator` has not made anything yet. Together it is 8:
  // `generator` orders 2, `second` 2 for each of those, which is 4, and `third` 2. The marking
  // tool waits for the user and adds none.
  expect([picturesAhead(['second']), picturesAhead(['generator', 'second', 'third', mark.vdId])]).toEqual([0, 8]);
  // The ids are given back to front on purpose: the run has to put sources before what depends on
  // them, so `camera 0` is told first.
  const outcome = await runWorkflowByIds(['third', 'second', mark.vdId, 'generator', 'camera 0'], {
    onProgress: ({ index, node, result }) => told.push(`${index} ${node.label} ${result.status}: ${result.message}`),
    onNodeStatus: (id, words) => told.push(`${id} ${words.slice(0, 4)}`),
  });
  // The photograph, `generator` and `second` succeed, the marking tool waits, and `third` is
  // skipped because it depends on that tool.
  expect(outcome.summary).toEqual({ total: 5, success: 3, failed: 0, waiting: 1, skipped: 1, cancelled: 0 });
  expect(outcome.results[mark.vdId]).toMatchObject({ status: 'waiting', message: '请先在标记节点完成标记并保存' });
  expect(outcome.results.third).toMatchObject({
    status: 'skipped',
    message: `上游「${mark.vdToolLabel}」未完成：请先在标记节点完成标记并保存`,
  });
  expect(told[0]).toBe('0 照片 0 success: 输入已就绪');
  expect(told).toContain('generator 正在准备');
  // The 8 announced less the 2 of `third`, which was skipped.
  expect(engine.calls.length).toBe(6);
  // A step that has made nothing is no success.
  engine.fates = Array.from({ length: 2 }, () => async () => refusal(400, 'safety system'));
  // Both pictures of its batch are refused, so the step has nothing to show and counts as failed.
  expect(await runWorkflowByIds(['generator'])).toMatchObject({ ok: false, summary: { failed: 1, success: 0 } });
  // A wrong id is told in the result here, while the upscaling below rejects. Callers have to
  // handle both ways.
  expect(await runGeneratorById('camera 0')).toMatchObject({ ok: false, error: '生成节点不存在' });
  await expect(runUpscaleByIds(['generator'])).rejects.toThrow('没有可用于高清放大的图片');
});

test('a node that would order more than was announced is not run', async () => {
  const first = await putGenerator(1);
  const second = await nodeKind('generator')?.build(
    { id: 'second', type: 'generator', params: first.vdParams },
    { deferMedia: true },
  );
  afterMutation();
  connect({ from: 'generator', to: 'second', port: 'structure' });
  const ids = ['generator', 'second'];
  expect(picturesAhead(ids)).toBe(2);
  // The batch of `second` grows while the first order is under way, which is after the pictures
  // were counted and before `second` has its turn.
  engine.fates = [
    async () => {
      if (isGeneratorNode(second)) changeParams(second, { batch: 4 });
      return picture(1);
    },
  ];
  const { results } = await runWorkflowByIds(ids);
  // The count is taken again just before the node runs. One picture was announced for it and now
  // it would be 4, so it fails without an order, and the single call is that of `generator`.
  expect(results.second).toMatchObject({ status: 'failed', message: expect.stringContaining('现在要生成 4 张') });
  expect(engine.calls.length).toBe(1);
});

test('a stop takes effect before the next node, and says what still comes; going on buys only that', async () => {
  await putGenerator(2, { concurrency: 1 });
  const other = nodeKind('generator')?.build(
    { id: 'other', type: 'generator', textOnly: true, prompt: '一间书房', params: { engineId: 'custom', batch: 1 } },
    { deferMedia: true },
  );
  await other;
  afterMutation();
  // Does nothing until the engine is asked: only then is it replaced by what releases the held
  // picture. Hence the wait for the first call below.
  let answer = () => {};
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(1))))];
  let isStopped = false;
  const run = runWorkflowByIds(['generator', 'other'], { shouldStop: () => isStopped });
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  // Set before the node is cancelled, so that the run finds it when that node ends and does not go
  // on to `other`.
  isStopped = true;
  cancelNodeWork('generator');
  const stopped = await run;
  expect([stopped.cancelled, stopped.results.other?.status]).toEqual([true, 'cancelled']);
  expect(stopped.results.generator?.message).toContain('1 张取消前已下单，自动送到画布');
  answer();
  // The picture ordered before the stop still arrives. Going on must wait for it, or it would be
  // ordered a second time. Of two pictures, one is then missing.
  await vi.waitFor(() => expect(workflowNodeDescriptor('generator', { goesOn: true })?.pictures).toBe(1));
  const { summary } = await runWorkflowByIds(['generator', 'other'], { goesOn: true });
  // One call from before the stop, one for the missing picture and one for `other` make 3. The run
  // after this one finds nothing missing and adds none.
  expect([summary.success, engine.calls.length]).toEqual([2, 3]);
  await runWorkflowByIds(['generator', 'other'], { goesOn: true });
  expect(engine.calls.length).toBe(3);
});

test('what a tool makes is announced, and made once of each picture', async () => {
  await putPhotographs(1);
  await putNode({ id: 'tool', type: 'tool', source: 'photo 0', toolKind: 'upscale-local', inlineVersion: 2 });
  expect(picturesAhead(['tool'], { goesOn: true })).toBe(1);
  for (let run = 0; run < 2; run += 1) await runWorkflowByIds(['tool'], { goesOn: true });
  // The photograph, the tool and one result: the second run has added nothing.
  expect([picturesAhead(['tool'], { goesOn: true }), canvasNodes().length]).toEqual([0, 3]);
});

test('a stop that comes while a node looks for what is missing keeps it from ordering anything', async () => {
  await putGenerator(1);
  let asked = 0;
  // The first question, before the node starts, is answered with no, and the next one with yes. So
  // the stop falls into the time in which the node is already at work but has not ordered.
  const outcome = await runWorkflowByIds(['generator'], { goesOn: true, shouldStop: () => ++asked > 1 });
  expect([outcome.results.generator?.status, engine.calls]).toEqual(['cancelled', []]);
});

test('in place of a merged card its members are run, and nothing else that is selected', async () => {
  await putGenerator(2);
  setSelection(['camera 0', 'camera 1'].flatMap((id) => nodeById(id) ?? []));
  toggleCollapseSelection();
  const card = canvasNodes().find(isGroupNode);
  if (!card) throw new Error('nothing was merged');
  // With its members gone from the template, the card has nothing that could be run in its place.
  card.vdCollapsedTemplate = { ...card.vdCollapsedTemplate, nodes: [] };
  // If the run fell back on the selection, this generator would order pictures, and `calls` would
  // show it.
  setSelection([nodeById('generator')].flatMap((node) => node ?? []));
  const { results } = await runWorkflowByIds([card.vdId]);
  expect(Object.values(results)).toMatchObject([{ status: 'waiting', message: '请先展开合并节点再运行' }]);
  expect(engine.calls).toEqual([]);
});

test('a workflow ends when its project leaves the canvas: no node of another one is run', async () => {
  await putGenerator(1);
  engine.fates = [
    async () => {
      // The project is exchanged while the order is being answered, so the run comes back to a
      // canvas that is no longer its own.
      clearScene();
      openProject('公寓');
      return picture(1);
    },
  ];
  const photographs = await putPhotographs(1);
  const outcome = await runWorkflowByIds(['generator', ...photographs]);
  expect(outcome).toMatchObject({ cancelled: true, summary: { cancelled: 1 } });
  // The notice names the project that has left, not the one opened in its place.
  expect(toasts().at(-1)).toBe('「别墅」已离开画布，其余步骤没有运行');
});
