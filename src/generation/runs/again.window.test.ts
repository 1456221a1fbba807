/*
 * Drives generators through whole runs against a test engine and checks what is ordered, what
 * reaches the canvas and what is left after a refusal, a cancel, a deletion, an undo or a crash.
 * `engine.fates` holds the outcomes of the next orders in turn; once it is used up, orders bring
 * pictures. `engine.calls` tells how many orders were sent, so a picture bought twice shows in its
 * length. `engine.kept` holds the notes on deliveries; tests put notes back there and send
 * `project-ready` to act out a start after a crash. `answers` is shared by the tests, so a
 * replaced answer has to be put back.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { changeFields } from '../../canvas/editing/history/fields';
import { setSelection } from '../../canvas/editing/selection/selection';
import { removeEdges } from '../../canvas/graph/edge-changes';
import { connect, newGraphStore } from '../../canvas/graph/open-graph';
import { newestResults } from '../../canvas/graph/results';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { undo } from '../../canvas/stage/history/history';
import { tellOfSave } from '../../canvas/stage/into-project';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { cancelNodeWork } from '../../canvas/stage/node-work/node-work';
import { changeProject, projectScope, scopeOf } from '../../canvas/stage/project-scope';
import { selection } from '../../canvas/stage/selection';
import { openFreshProject, openTestNodes, putNode, toasts } from '../../canvas/test-nodes';
import type { Delivery } from '../../contract/services';
import { type ErrorNode, isErrorNode } from '../../orders/failed/error-node';
import { readCosts } from '../../orders/log/generation-log';
import { retryErrorNodes } from '../../orders/retrying/retry';
import { openTestEngine, picture, refusal } from '../../orders/test-engine';
import { putBackResult } from '../../orders/undone/put-back';
import { bringUndoneAlong, undoneResults } from '../../orders/undone/undone-results';
import { isCompareNode } from '../comparing/compare-node';
import { generatorStatus } from '../generator/changes';
import { createTextToImageNode } from '../generator/create-generator';
import { buildGeneratorGroup, type GeneratorNode } from '../generator/generator-node';
import { generationResultContext } from '../results/generation-context';
import { startGeneration } from '../start-generation';
import { putMarks } from '../test-marks';
import { putGenerator, putPhotograph } from '../test-photographs';
import { runGeneratorNode } from './run-generator';
import { pictureCount } from './run-size';

const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  // The browser's storage outlives a project, and the first test adds up the costs of its own
  // pictures only.
  localStorage.removeItem('vd_costs');
  // The data URL serves as the name, so pictures with different data keep different names.
  answers['img:write'] = ({ dataURL }: { dataURL: string }) => ({ ok: true, name: dataURL, w: 30, h: 20 });
});

/**
 * The generator gets a new object of parameters: the defaults stay, except for the engine and the
 * number of pictures.
 */
function putTextToImage(batch: number): GeneratorNode {
  const generator = createTextToImageNode() as GeneratorNode;
  const vdParams = { ...generator.vdParams, engineId: 'custom', batch };
  return Object.assign(generator, { vdPrompt: '一间书房', vdParams });
}

/**
 * A refusal with 400 is final for the picture: three orders of which two are refused make three
 * calls. After a 429, as in a later test, the picture is ordered again.
 */
const refused = async () => refusal(400, 'safety system');
const errors = () => canvasNodes().filter(isErrorNode);
/**
 * These read the canvas anew at each call. A picture counts as a result only while it has a
 * context, so photographs are left out.
 */
const results = () => canvasNodes().filter((node) => generationResultContext(node));
const sources = () => results().map((node) => generationResultContext(node)?.sourceNodeId);

test('all failed cards that are chosen are made again at once, each in its place and of its own picture, after the run', async () => {
  const generator = await putGenerator(3, { concurrency: 1 });
  engine.fates = [refused, refused, async () => picture(1)];
  await runGeneratorNode(generator);
  const failed = errors();
  const places = failed.map((card) => card.position());
  // `answer` does nothing until the engine has taken the order and put the real one in its place.
  // That is why the number of calls is awaited before it is used, here and in the tests below.
  let answer = () => {};
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(2))))];
  const [first, second] = failed as [ErrorNode, ErrorNode];
  const one = retryErrorNodes([first]);
  await vi.waitFor(() => expect(engine.calls.length).toBe(4));
  // The first retry is still held back, so this one has to queue. The run made three calls, the
  // first retry the fourth, and this one makes the fifth.
  const other = retryErrorNodes([second]);
  expect(toasts().at(-1)).toBe('已排队：当前生成结束后，接着重试这 1 张');
  answer();
  await Promise.all([one, other]);
  // Camera 2 came in the run itself and stands first. The two that were retried follow in the
  // order of their cards, so without the first result the positions can be compared with `places`.
  expect([errors(), engine.calls.length, sources()]).toEqual([[], 5, ['camera 2', 'camera 0', 'camera 1']]);
  expect(
    results()
      .slice(1)
      .map((node) => node.position()),
  ).toEqual(places);
  // Three are bought, and each is counted once.
  expect(readCosts().reduce((sum, { n }) => sum + n, 0)).toBe(3);
});

test.each([
  ['空间渲染', {}, {}],
  ['视觉平面', { designMode: 'visual', visualPrompt: '海报' }, {}],
  ['文生图', {}, { vdTextOnly: true, vdPrompt: '海边的木屋' }],
])(
  'what is made again after a run that has failed altogether is no part of the one before: %s',
  async (_, params, more) => {
    const generator = Object.assign(await putGenerator(1, params), more);
    await runGeneratorNode(generator);
    const earlier = newestResults(generator);
    engine.fates = [refused];
    await runGeneratorNode(generator);
    // A run without any picture does not take the place of the last one that had some.
    expect(newestResults(generator)).toEqual(earlier);
    await retryErrorNodes(errors());
    // The retried picture stands alone as the newest. If it were counted with the first run, there
    // would be two, the earlier one among them.
    const [again, ...others] = newestResults(generator);
    expect([earlier.length, again && earlier.includes(again), others]).toEqual([1, false, []]);
  },
);

test('a retry that is cancelled before anything was sent leaves its card', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  engine.fates = [refused, refused];
  await runGeneratorNode(generator);
  const cards = errors();
  let answer = () => {};
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(2))))];
  const run = retryErrorNodes(cards);
  await vi.waitFor(() => expect(engine.calls.length).toBe(3));
  // If it were cut off now, the generator would not tell of the run before.
  expect([errors(), generator.vdStatusText]).toEqual([[], '']);
  // Picked out while the retry still runs: the first card's picture is ordered and held back, that
  // of the second is still unsent. The notes serve further down as what a crash leaves.
  const unsent = [...engine.kept.values()].filter(({ isUnsent }) => isUnsent);
  cancelNodeWork('generator');
  await run;
  expect(errors().map(({ vdId, vdError }) => [vdId, vdError])).toEqual([[cards[1]?.vdId, cards[1]?.vdError]]);
  // The picture of the first card was ordered before the cancel, so it still comes, and no card
  // for it returns.
  answer();
  await vi.waitFor(() => expect(sources()).toEqual(['camera 0']));
  // So does one that a crash has cut off then.
  const left = unsent.map(({ note = '' }) => note.replaceAll(cards[1]?.vdId ?? '', 'left'));
  for (const note of left) engine.kept.set('left by a crash', { note, isUnsent: true });
  // Not so one whose picture was ordered by then.
  const ordered = [...engine.kept.values()].find(({ note = '' }) => note.includes(cards[0]?.vdId ?? 'none'));
  engine.kept.set('ordered by then', { note: ordered?.note ?? '', isUnsent: true });
  dispatchEvent(new Event('project-ready'));
  await vi.waitFor(() => expect(errors().map(({ vdId }) => vdId)).toEqual([cards[1]?.vdId, 'left']));
  expect(errors()[1]).toMatchObject({ vdError: cards[1]?.vdError, vdCameraId: 'camera 1' });
});

test('a run that goes on buys only what has neither come nor is on its way', async () => {
  const generator = await putGenerator(3, { concurrency: 1 });
  // Both go through the work that the kind of node offers, so the number announced beforehand is
  // checked against the orders that follow from the same options.
  const goOn = () => nodeKind('generator')?.work?.step?.(generator, { goesOn: true });
  const bought = () => nodeKind('generator')?.work?.ahead?.(generator, { goesOn: true }).pictures;
  let answer = () => {};
  engine.fates = [
    async () => picture(1),
    async () => refused(),
    () => new Promise((resolve) => (answer = () => resolve(picture(2)))),
  ];
  const run = runGeneratorNode(generator);
  await vi.waitFor(() => expect(engine.calls.length).toBe(3));
  cancelNodeWork('generator');
  expect(await run).toMatchObject({
    ending: 'cancelled',
    message: expect.stringContaining('1 张取消前已下单，自动送到画布'),
  });
  // Of three pictures, one has come, one was refused and one is on its way, so just the refused
  // one is missing. Going on makes the fourth call, and its card goes.
  expect(bought()).toBe(1);
  expect(await goOn()).toMatchObject({ ending: 'made', ids: results().map(({ vdId }) => vdId) });
  expect([engine.calls.length, sources(), errors()]).toEqual([4, ['camera 0', 'camera 1'], []]);
  answer();
  await vi.waitFor(() => expect(results().length).toBe(3));
  expect(bought()).toBe(0);
  // The late picture has come, so nothing is missing: the run ends as made, without a call.
  expect(await goOn()).toMatchObject({ ending: 'made', message: '已有 3 张结果，没有重新生成' });
  expect(engine.calls.length).toBe(4);
  // Whatever works from the generator works from all three.
  expect(newestResults(generator).length).toBe(3);
});

test('a run that goes on makes a result again that was deleted before it was saved', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  await runGeneratorNode(generator);
  deleteNodes(new Set([results()[0]?.vdId ?? '']));
  // No save has been told of, so the deleted result counts as missing. Two calls and one more make
  // three, and there are two results again.
  expect(pictureCount(generator, { goesOn: true })).toBe(1);
  await runGeneratorNode(generator, [], { goesOn: true });
  expect([engine.calls.length, results().length]).toEqual([3, 2]);
});

test('a run that goes on brings what has failed to where its card stands', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  engine.fates = [async () => picture(1), refused];
  await runGeneratorNode(generator);
  const at = { x: 5000, y: 300 };
  // The card is moved after the failure: the new picture has to follow it there and not go to the
  // place that the run had given it.
  errors()[0]?.position(at);
  await runGeneratorNode(generator, [], { goesOn: true });
  expect([errors(), results().map((node) => node.position())]).toEqual([[], [expect.anything(), at]]);
});

test('a run that goes on brings what has been made and could not be fetched', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  // The engine answers with an address only, so the picture has to be fetched in a second step,
  // which fails at first. The order has been carried out all the same, and nothing is left to buy.
  const text = JSON.stringify({ data: [{ url: 'https://cdn.example/away.png' }] });
  engine.fates = [async () => ({ ok: true, reply: { status: 200, type: 'application/json', text, pictures: [] } })];
  answers['service:picture'] = () => ({ ok: false, msg: '生成图片下载失败：HTTP 404' });
  await runGeneratorNode(generator);
  expect([sources(), pictureCount(generator, { goesOn: true })]).toEqual([['camera 1'], 0]);
  const [away] = picture(9).reply.pictures;
  // The fetch works now. The picture of camera 0 comes after that of camera 1, and the calls stay
  // at two.
  answers['service:picture'] = () => ({ ok: true, picture: away });
  const outcome = await runGeneratorNode(generator, [], { goesOn: true });
  expect([outcome.message, sources(), errors()]).toEqual(['已有 2 张结果，没有重新生成', ['camera 1', 'camera 0'], []]);
  expect(engine.calls.length).toBe(2);
});

test('pictures from words alone go on where they were left', async () => {
  const generator = putTextToImage(3);
  engine.fates = [async () => picture(1), refused];
  expect(await runGeneratorNode(generator)).toMatchObject({ ending: 'made', failed: 1 });
  // Three orders with one refusal leave one to make, which is the fourth call. All three then
  // count as the newest results, though they come from two runs.
  const outcome = await runGeneratorNode(generator, [], { goesOn: true });
  expect([outcome.ids.length, engine.calls.length, errors().length]).toEqual([3, 4, 0]);
  expect(newestResults(generator)).toHaveLength(3);
});

test.each([
  ['a photograph', 1, () => putGenerator(1, { batch: 4, concurrency: 1 })],
  ['a photograph', 0, () => putGenerator(1, { batch: 4, concurrency: 1 })],
  ['a base image for graphic design', 1, () => putGenerator(1, { designMode: 'visual', batch: 4 })],
  ['a base image for graphic design', 0, () => putGenerator(1, { designMode: 'visual', batch: 4 })],
  ['words', 0, async () => putTextToImage(4)],
])(
  'a picture of %s that is on its way after %i others is not bought again, and belongs to them',
  async (_, come, put) => {
    const generator = await put();
    let answer = () => {};
    engine.fates = [
      ...Array.from({ length: come }, () => async () => picture(1)),
      () => new Promise((resolve) => (answer = () => resolve(picture(come + 1)))),
    ];
    const run = runGeneratorNode(generator);
    await vi.waitFor(() => expect(engine.calls.length).toBe(come + 1));
    cancelNodeWork(generator.vdId);
    await run;
    // The batch is four. With one come and one on its way, two are ordered here; with none come,
    // three. Either way the calls add up to four.
    expect(await runGeneratorNode(generator, [], { goesOn: true })).toMatchObject({ ending: 'made' });
    answer();
    expect(engine.calls.length).toBe(4);
    // What the generator feeds gets all.
    await vi.waitFor(() => expect(newestResults(generator)).toHaveLength(4));
  },
);

test('an edit that was made during a run is undone before it; an undone run stays in the list of pictures', async () => {
  const generator = await putGenerator(1, { batch: 2, concurrency: 1 });
  const photograph = nodeById('camera 0');
  if (!photograph) throw new Error('no photograph');
  // The name is changed while the second picture is being made, so this step falls between the
  // start and the end of the run.
  const editing = async () => {
    changeFields(photograph, { vdLabel: '客厅' }, '已改名');
    return picture(2);
  };
  engine.fates = [async () => picture(1), editing];
  await runGeneratorNode(generator);
  // The first undo takes back the name alone and leaves both pictures. Only the second takes back
  // the run.
  await undo();
  expect([photograph.vdLabel, results().length]).toEqual(['照片 0', 2]);
  await undo();
  expect([results().length, toasts().at(-1)]).toEqual([0, '已撤销生成：2 张图片离开画布，仍可从图片列表放回']);
  const scope = projectScope();
  if (!scope) throw new Error('no project');
  const { project } = scope;
  // The folder is the same but the project is another one by its id, so it must not see the
  // pictures of the first.
  changeProject({ ...project, id: 'another one in its folder' });
  expect(undoneResults()).toEqual([]);
  // The project moves to another path and back again. The list has to come along both times, with
  // its two pictures.
  for (const place of [{ ...project, path: `${project.path} (moved)` }, project]) {
    changeProject(place);
    await bringUndoneAlong(scopeOf(place));
    expect(undoneResults().length).toBe(2);
  }
  const [newest] = undoneResults();
  // Putting back is a step of its own: it takes the picture off the list, and undoing it puts the
  // picture there again.
  if (newest) await putBackResult(newest);
  expect([sources(), undoneResults().length]).toEqual([['camera 0'], 1]);
  await undo();
  expect([results().length, undoneResults().length]).toEqual([0, 2]);
});

test('what was not ordered yet when its generator or its photograph was deleted is not ordered any more', async () => {
  const generator = await putGenerator(3, { concurrency: 1, batch: 2 });
  const deleting = (id: string) => async () => {
    deleteNodes(new Set([id]));
    return picture(1);
  };
  // Three photographs with two pictures each make six. The photograph goes during the first order,
  // before its two are sent, so four calls remain.
  engine.fates = [deleting('camera 1')];
  await runGeneratorNode(generator);
  expect([engine.calls.length, sources().includes('camera 1')]).toEqual([4, false]);
  expect(generatorStatus(generator)).toContain('来源已删除，2 张没有下单');
  // Two photographs are left, so four pictures are due. The generator goes during the first of
  // them: that is the fifth call and the last, and no placeholder stays behind.
  engine.fates = [deleting('generator')];
  await runGeneratorNode(generator);
  expect([engine.calls.length, document.querySelectorAll('.pending-visual').length]).toEqual([5, 0]);
});

test('merged photographs are counted one by one before they are ordered, and those that there are results of are not', async () => {
  const generator = await putGenerator(3);
  const merge = () => {
    setSelection(['camera 0', 'camera 1'].flatMap((id) => nodeById(id) ?? []));
    toggleCollapseSelection();
  };
  merge();
  // The card of the merged two does not count as one: they are two pictures, and the third
  // photograph adds one.
  expect(pictureCount(generator)).toBe(3);
  engine.fates = [async () => picture(1), refused];
  await runGeneratorNode(generator);
  merge();
  // One of the three was refused, so one is missing, even with the photographs merged once more.
  expect(pictureCount(generator, { goesOn: true })).toBe(1);
});

test('a line that was drawn from a merged card stands for all pictures that come out of it', async () => {
  const generator = await putGenerator(1);
  for (const id of ['one', 'two', 'three']) await putPhotograph({ id, y: 3000 });
  setSelection(['one', 'two', 'three'].flatMap((id) => nodeById(id) ?? []));
  toggleCollapseSelection();
  // After the merge, the selection holds the merged card, from which the line is drawn.
  connect({ from: selection()[0]?.vdId ?? '', to: 'generator', port: 'structure' });
  const announced = pictureCount(generator);
  await runGeneratorNode(generator);
  // The number is taken before the run and has to agree with the orders and with the results: one
  // photograph of its own and three from the merged card make four.
  expect([announced, engine.calls.length]).toEqual([engine.calls.length, sources().length]);
  expect(announced).toBe(4);
});

test('a merged photograph that a generator works with by its marks alone is counted, and comes back', async () => {
  const generator = await putGenerator(2);
  // With its line gone, the photograph reaches the generator only through the marks that name it
  // as their source.
  removeEdges(({ from }) => from === 'camera 1');
  const marks = { isMarked: true, isDrawn: false, instruction: '换掉茶几', markedPicture: async () => '' };
  connect({ from: putMarks({ sourceId: 'camera 1', ...marks }).vdId, to: 'generator', port: 'structure' });
  setSelection(['camera 0', 'camera 1'].flatMap((id) => nodeById(id) ?? []));
  toggleCollapseSelection();
  expect(pictureCount(generator)).toBe(2);
  await runGeneratorNode(generator);
  // Sorted, since it matters which photographs were used and not in which order.
  expect(sources().sort()).toEqual(['camera 0', 'camera 1']);
});

test('after a crash, a picture that no service had taken is not said to be paid for', async () => {
  const generator = await putGenerator(1);
  const left: Partial<Delivery>[] = [];
  const look = (answer: ReturnType<typeof picture>) => async () => {
    left.push(...engine.kept.values());
    return answer;
  };
  engine.fates = [look(refusal(429, 'slow down')), look(picture(1))];
  const { 'delivery:note': note } = answers;
  // The note is written first and looked at afterwards, so `left` gets the state that a crash at
  // this moment would leave.
  answers['delivery:note'] = async (order: never) => {
    await note?.(order);
    left.push(...engine.kept.values());
  };
  await runGeneratorNode(generator);
  answers['delivery:note'] = note as never;
  // Noted, then under order; the 429 makes it unsent again, which is seen twice, and then it is
  // under order once more.
  expect(left.map(({ isUnsent }) => isUnsent)).toEqual([true, false, true, true, false]);
  // The first two states, one unsent and one sent, are put back as if two pictures had been lost.
  // The card of the first says that nothing was ordered, that of the second that it may have been
  // charged.
  for (const [place, each] of left.slice(0, 2).entries()) engine.kept.set(`lost ${place}`, { ...each });
  dispatchEvent(new Event('project-ready'));
  await vi.waitFor(() => expect(errors().length).toBe(2));
  const told = errors().map(({ vdError }) => vdError);
  expect(told.sort()).toEqual([expect.stringContaining('没有下单'), expect.stringContaining('可能已计费')]);
});

test('what goes on from pictures that are still to be made is announced and ordered with them', async () => {
  const first = await putGenerator(1, { batch: 2 });
  const next = buildGeneratorGroup({ id: 'next', type: 'generator', x: 4000, params: first.vdParams });
  afterMutation();
  connect({ from: 'generator', to: 'next', port: 'structure' });
  const both = [first, next];
  const along = new Set(both.map(({ vdId }) => vdId));
  // The order matters: the first makes two pictures, and the next makes two of each, so 2 + 4 = 6
  // calls.
  for (const each of both) await runGeneratorNode(each, [], { goesOn: true });
  expect(engine.calls).toHaveLength(6);
  expect(both.map((each) => pictureCount(each, { goesOn: true, along }))).toEqual([0, 0]);
  // Another room comes in the place of the first one: nothing that was made shows it.
  removeEdges(({ from }) => from === 'camera 0');
  await putPhotograph({ id: 'other', y: 3000 });
  connect({ from: 'other', to: 'generator', port: 'structure' });
  // `along` names the generators that run together. So the next one counts four, two for each
  // picture that the first has yet to make, though none of them is there.
  expect(both.map((each) => pictureCount(each, { goesOn: true, along }))).toEqual([2, 4]);
  for (const each of both) await runGeneratorNode(each, [], { goesOn: true });
  expect(engine.calls).toHaveLength(12);
});

test('a picture that comes while a run looks for what is missing is not made once more', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  let answer = () => {};
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(1))))];
  const run = runGeneratorNode(generator);
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  cancelNodeWork('generator');
  await run;
  const list = answers['delivery:list'] as () => Promise<unknown>;
  // Put back even if the test fails, as later tests ask for the same list.
  onTestFinished(() => void Object.assign(answers, { 'delivery:list': list }));
  let looks = 0;
  answers['delivery:list'] = async () => {
    looks += 1;
    // The last look before it orders.
    if (looks === 2) answer();
    await vi.waitFor(() => expect(results().length).toBe(looks - 1));
    return list();
  };
  await runGeneratorNode(generator, [], { goesOn: true });
  expect([engine.calls.length, results().length]).toEqual([2, 2]);
});

test('after a crash, pictures whose turn had not come are told of, and made by their cards', async () => {
  const generator = await putGenerator(1, { concurrency: 1, batch: 3 });
  const unsent = () => [...engine.kept.values()].filter(({ isUnsent }) => isUnsent);
  let left: Partial<Delivery>[] = [];
  engine.fates = [
    async () => {
      // Copied while the first of three is being made, so that the two notes keep the state they
      // have now, whatever the run does to them later.
      left = unsent().map((each) => ({ ...each }));
      return picture(1);
    },
  ];
  await runGeneratorNode(generator);
  await vi.waitFor(() => expect(unsent()).toEqual([]));
  for (const [place, each] of left.entries()) engine.kept.set(`left ${place}`, each);
  dispatchEvent(new Event('project-ready'));
  await vi.waitFor(() => expect(errors().length).toBe(2));
  expect(errors().every(({ vdError }) => vdError.includes('还没有下单，没有计费'))).toBe(true);
  // Until the cards are saved, another crash must not take them.
  expect(unsent().length).toBe(2);
  const scope = projectScope();
  // Once the project is saved, the cards are kept with it, and the notes can go.
  if (scope) tellOfSave(scope);
  await vi.waitFor(() => expect(unsent()).toEqual([]));
  await retryErrorNodes(errors());
  // Three calls in the run and one for each of the two cards make five.
  expect([engine.calls.length, errors(), results().length]).toEqual([5, [], 5]);
});

test('a comparison behind a generator shows what that has made last, also after an undo', async () => {
  const generator = await putGenerator(1);
  const card = await putNode({ id: 'compare', type: 'compare', x: 4000, refId: 'camera 0' });
  connect({ from: 'generator', to: 'compare', port: 'b' });
  const compared = () => isCompareNode(card) && card.vdCompare.genId;
  await runGeneratorNode(generator);
  const [first] = results();
  expect([results().length, compared()]).toEqual([1, first?.vdId]);
  await runGeneratorNode(generator);
  // The comparison has moved on to the result that is not the first; the undo then has to lead it
  // back.
  expect([results().length, compared()]).toEqual([2, results().find((node) => node !== first)?.vdId]);
  await undo();
  expect([results().length, compared()]).toEqual([1, first?.vdId]);
});
