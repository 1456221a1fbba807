/*
 * Runs generators from start to end on a real canvas, with a test engine in place of the service.
 * `answers` holds the replies to calls such as `img:write`, and a test may replace one of them.
 * `engine.fates` is a queue: each request takes the next fate, and once it is empty requests
 * succeed; `engine.calls` records what was sent and `engine.kept` what is stored by order. Most
 * tests build a generator with `putGenerator`, run it, and then compare results, error cards,
 * status, toasts and costs. Each test starts from a fresh project and graph, because these are
 * shared by the whole window.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { instantiateTemplate, templateOfNodes } from '../../canvas/editing/copies/templates';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { select, setSelection } from '../../canvas/editing/selection/selection';
import { connect, disconnect, graphStore, newGraphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { type ImageNode, isImageNode } from '../../canvas/kinds/image/image-node';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { clearScene } from '../../canvas/stage/clearing';
import { historyDepth, redo, undo } from '../../canvas/stage/history/history';
import { registerRecordWriter } from '../../canvas/stage/into-project';
import { loadImageElement } from '../../canvas/stage/media/pictures';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodeById, nodes } from '../../canvas/stage/node-list';
import { cancelNodeWork, workOn, workOnCanvas } from '../../canvas/stage/node-work/node-work';
import type { WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { projectScope } from '../../canvas/stage/project-scope';
import { selection } from '../../canvas/stage/selection';
import { openFreshProject, openProject, openTestNodes, pictureURL, toasts } from '../../canvas/test-nodes';
import { clonePlain } from '../../contract/plain';
import { isErrorNode } from '../../orders/failed/error-node';
import { readCosts } from '../../orders/log/generation-log';
import { retryErrorNode, retryErrorNodes } from '../../orders/retrying/retry';
import { openTestEngine, picture, refusal } from '../../orders/test-engine';
import { loadConfigs, saveConfig } from '../../providers/engine-configs';
import { runningJobs } from '../../shell/lasting-work';
import { signIn } from '../../shell/session';
import { awaitedInput } from '../cameras';
import { generatorStatus, showStatus } from '../generator/changes';
import { buildGeneratorGroup, type GeneratorNode } from '../generator/generator-node';
import { generationResultContext } from '../results/generation-context';
import { projectLook } from '../results/project-look';
import { startGeneration } from '../start-generation';
import { putMarks } from '../test-marks';
import { putGenerator, putPhotograph } from '../test-photographs';
import { runGeneratorNode } from './run-generator';

const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  // Costs are kept in local storage, which outlives a fresh project; left there, they would add to
  // the entries that the next test reads.
  localStorage.removeItem('vd_costs');
  // Tests overwrite this reply to simulate a full disk or other sizes, so it is set again before
  // each. Its 30 by 20 is where 实际 30×20 in the status comes from.
  answers['img:write'] = ({ dataURL }: { dataURL: string }) => ({ ok: true, name: dataURL, w: 30, h: 20 });
});

const results = () => canvasNodes().filter(isResult);
/**
 * Only pictures of the node `generator` count. A second generator in a test has results of its
 * own, and photographs have no such source.
 */
const isResult = (node: (typeof nodes)[number]['sceneNode']): node is ImageNode =>
  isImageNode(node) && node.vdSourceId === 'generator';
/** How a run has ended: with how many pictures, and how many that have failed. */
async function ended(run: Promise<WorkOutcome>): Promise<unknown[]> {
  const { ending, ids, failed } = await run;
  return [ending, ids.length, failed];
}

const errors = () => canvasNodes().filter(isErrorNode);
const labels = () =>
  results()
    .map(({ vdLabel }) => vdLabel)
    .sort();

test('two cameras become four pictures beside their generator, as one undo step', async () => {
  // One request at a time makes the order of the results predictable, which the camera numbers
  // below rely on.
  const generator = await putGenerator(2, { batch: 2, concurrency: 1 });
  const run = runGeneratorNode(generator);
  // Checked before the run is awaited: the generator has to count as busy as soon as the call
  // returns. The 4 jobs are 2 cameras times 2 pictures.
  expect([workOn(generator)?.words, runningJobs(projectScope())]).toEqual([
    '正在准备 4 张参考图（2 个机位 × 2 张）…',
    4,
  ]);
  expect(await run).toEqual({
    ending: 'made',
    ids: results().map(({ vdId }) => vdId),
    message: '生成节点已完成 4 张',
    failed: 0,
  });
  expect(labels()).toEqual([
    '奶油风 · 机位 1 · 变体 1',
    '奶油风 · 机位 1 · 变体 2',
    '奶油风 · 机位 2 · 变体 1',
    '奶油风 · 机位 2 · 变体 2',
  ]);
  // Different cameras come first.
  expect(results().map((node) => generationResultContext(node)?.cameraNumber)).toEqual([1, 2, 1, 2]);
  const contexts = results().map((node) => generationResultContext(node));
  // A set of size 1 means that all four results carry the same run id.
  expect(new Set(contexts.map((context) => context?.generationRunId)).size).toBe(1);
  expect(contexts[1]).toMatchObject({ sourceNodeId: 'camera 1', prompt: expect.stringContaining('第 2 个机位') });
  const status = generatorStatus(generator);
  expect(status).toMatch(/^已生成 4\/4 · 2 机位 × 2 张 · \d+s\/张 · 实际 30×20$/);
  expect(readCosts()).toMatchObject([{ engine: 'custom', n: 4, model: 'flux-pro' }]);
  expect(historyDepth().undo).toBe(1);
  await undo();
  // One undo takes away the four results and their edges. The two photographs, the generator and
  // the two edges between them stay.
  expect([results().length, graphStore().edges.size, nodes.length]).toEqual([0, 2, 3]);
  expect(generatorStatus(generator)).toBe('点击节点编辑参数');
  await redo();
  expect([results().length, generatorStatus(generator)]).toEqual([4, status]);
  // What it has said since comes back, too.
  showStatus(generator, '已重绘机位 1');
  await undo();
  await redo();
  expect(generatorStatus(generator)).toBe('已重绘机位 1');
});

test.each([
  ['wide', 'flux-pro', '21:9', { w: 2100, h: 900 }],
  // It draws in three shapes only.
  ['wider than asked for', 'gpt-image-1', '4:3', { w: 1536, h: 1024 }],
])('pictures that come %s do not cover each other', async (_, model, aspect, size) => {
  const generator = await putGenerator(1, { batch: 2, concurrency: 1, model, aspect });
  // The stored size differs from what the card was laid out for, as the canvas learns the real
  // size only from this reply.
  answers['img:write'] = ({ dataURL }: { dataURL: string }) => ({ ok: true, name: dataURL, ...size });
  await runGeneratorNode(generator);
  const [first, second] = results();
  // The second picture has to begin more than 40 to the right of the first one's edge, measured
  // with the width that really came.
  expect(second?.x()).toBeGreaterThan((first?.x() ?? 0) + (first?.width() ?? 0) + 40);
});

test.each<[string, () => Promise<GeneratorNode>, string]>([
  ['no picture', () => putGenerator(0), '生成节点左侧还没有连接图片'],
  ['no key', () => putGenerator(1, { engineId: 'volc' }), '请先在设置中配置引擎 API Key'],
])('with %s nothing is asked', async (_, make, message) => {
  const generator = await make();
  // The run is started through the work step of the node kind, so the way from there to the
  // refusal is tested too. The message is both in the outcome and in a toast, and the generator is
  // not left busy.
  const outcome = await nodeKind('generator')?.work?.step?.(generator);
  expect(outcome).toEqual({ ending: 'refused', ids: [], message, failed: 0 });
  expect([toasts(), engine.calls, workOn(generator)]).toEqual([[message], [], undefined]);
});

/** The file of a picture has gone. */
function losePicture(id: string): void {
  const node = nodeById(id);
  if (!node || !isImageNode(node)) throw new Error('no such picture');
  // Both the address and the loaded image are cleared; with either one left, the picture might
  // still be read.
  node.vdSrc = '';
  node.image(undefined);
}

test('a picture that cannot be read is left out, and the others keep their numbers', async () => {
  const generator = await putGenerator(3);
  losePicture('camera 1');
  await runGeneratorNode(generator);
  // Ids count from 0 and labels from 1, so `camera 1` is 机位 2. The gap must stay: numbering only
  // the readable ones would give the third photograph another name than it has on the canvas.
  expect(labels()).toEqual(['奶油风 · 机位 1', '奶油风 · 机位 3']);
  expect(toasts()[0]).toBe('已跳过 机位 2「照片 1」：图片读取失败，其余继续生成');
  expect(generatorStatus(generator)).toContain('2 机位 × 1 张 · 跳过 1 张');
});

test('beside a style and a picture that cannot be read, each request has its own photograph', async () => {
  const generator = await putGenerator(0, { model: 'nano-banana-pro', concurrency: 1 });
  // Every shape is different, so the size of a sent picture tells which photograph it was. The
  // lost one comes first on purpose: a list that closes the gap while another does not would pair
  // requests with the wrong sources.
  const shapes = { lost: [70, 20], wide: [60, 40], upright: [40, 60], style: [50, 50] } as const;
  for (const [id, [width, height]] of Object.entries(shapes)) {
    await putPhotograph({ id, label: id }, '#7a8c99', { width, height });
    connect({ from: id, to: 'generator', port: id === 'style' ? 'style' : 'structure' });
  }
  losePicture('lost');
  expect(await ended(runGeneratorNode(generator))).toEqual(['made', 2, 0]);
  const sent = engine.calls.map(async ({ body, form }) => {
    // The first picture in a request is taken to be its main photograph; the style reference, 50
    // by 50, must not stand in its place.
    const [first = ''] = JSON.stringify(body ?? form).match(/data:image[^"]+/) ?? [];
    const { naturalWidth, naturalHeight } = await loadImageElement(first);
    return [naturalWidth, naturalHeight];
  });
  expect(await Promise.all(sent)).toEqual([shapes.wide, shapes.upright]);
  const sources = results().map((node) => generationResultContext(node)?.sourceNodeId);
  expect(sources).toEqual(['wide', 'upright']);
});

test('a service that was asked too often is asked once more; what may have been paid is not', async () => {
  const generator = await putGenerator(1);
  // Each way to the engine is tried before.
  engine.fates = Array.from({ length: 20 }, () => async () => refusal(429, 'slow down'));
  // After 1.5 seconds the remaining refusals are dropped from the queue, so a repeat that waits
  // longer than this gets its picture. Twenty are more than the first attempts use up.
  setTimeout(() => engine.fates.splice(0), 1500);
  expect(await ended(runGeneratorNode(generator))).toEqual(['made', 1, 0]);
  const asked = engine.calls.length;

  // The words contain 429, but the kind of failure is a broken connection, after which the picture
  // may have been paid for. The repeat must go by `failure`, not by the text: exactly one call is
  // added.
  engine.fates = [async () => ({ ok: false, msg: '连接中断，429', failure: 'broken' })];
  expect(await ended(runGeneratorNode(generator))).toEqual(['nothing', 0, 1]);
  expect(engine.calls.length).toBe(asked + 1);
  const [card] = errors();
  expect(card).toMatchObject({ vdSourceId: 'generator', vdBatchTotal: 1 });
  expect(card?.vdError).toContain('可能已计费');
  expect(generatorStatus(generator)).toBe('生成失败 · 1 张');

  // The user has looked, and wants it again: it comes where it was missing.
  const place = card?.position();
  if (card) await retryErrorNode(card);
  expect([errors().length, results().at(-1)?.position()]).toEqual([0, place]);
});

test('a network that has gone for a moment, as after the computer has slept, fails no picture', async () => {
  const generator = await putGenerator(2);
  await runGeneratorNode(generator);
  // The first run proves that this address can be reached. Only after that is a lost network taken
  // as a passing one: two failed requests and two repeats make 4 more calls.
  const asked = engine.calls.length;
  const away = async () => ({ ok: false, msg: '网络连接失败：这台电脑没有联网', failure: 'unreachable' }) as const;
  engine.fates = [away, away];
  expect(await ended(runGeneratorNode(generator))).toEqual(['made', 2, 0]);
  expect(engine.calls.length).toBe(asked + 4);
  // At another address, nobody has ever been reached: it may be wrong.
  const { custom = {} } = loadConfigs();
  // The configuration is not reset between tests, so it is put back here even if an expectation
  // fails.
  onTestFinished(() => void saveConfig('custom', custom));
  saveConfig('custom', { ...custom, baseURL: 'https://gone.example/v1' });
  engine.fates = [away, away];
  expect(await ended(runGeneratorNode(generator))).toEqual(['nothing', 0, 2]);
});

/**
 * A refusal for its content is final: it leaves an error card and is not repeated by itself.
 */
const refused = async () => refusal(400, 'safety system');

test('the picture that has failed is asked for again, and no other', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  // With one request at a time, the first fate falls to `camera 0` and the refusal to `camera 1`.
  engine.fates = [async () => picture(1), refused];
  await runGeneratorNode(generator);
  const retry = async () => {
    const [card] = errors();
    if (card) await retryErrorNode(card);
  };
  engine.fates = [refused];
  await retry();
  // A retry that fails again leaves a single card, and it still names its camera; otherwise the
  // next retry would not know which photograph to send.
  expect(errors()).toMatchObject([{ vdCameraId: 'camera 1' }]);
  await retry();
  const [, again] = results().map((node) => generationResultContext(node)?.sourceNodeId);
  expect([again, errors()]).toEqual(['camera 1', []]);

  engine.fates = [async () => picture(1), refused];
  await runGeneratorNode(generator);
  // Without its photograph the request cannot be built again. The retry has to stop before the
  // engine is called and tell the user why.
  deleteNodes(new Set(['camera 1']));
  const asked = engine.calls.length;
  await retry();
  expect([engine.calls.length, toasts().at(-1)]).toEqual([asked, '这张图所用的图片已不再连接到生成节点，无法重试']);
});

test('pictures that are asked for again and come while another project is open leave no card in theirs', async () => {
  const generator = await putGenerator(2);
  engine.fates = [refused, refused];
  await runGeneratorNode(generator);
  // This hides the `answers` of the module and collects functions that release the held requests,
  // so the test decides when the pictures come.
  const answers: (() => void)[] = [];
  const held = () => new Promise<ReturnType<typeof picture>>((resolve) => answers.push(() => resolve(picture(1))));
  engine.fates = [held, held];
  const retry = retryErrorNodes(errors());
  await vi.waitFor(() => expect(answers.length).toBe(2));
  // Read while both requests are still out: the cards leave the canvas when the retry begins, not
  // when it succeeds.
  const left = errors();
  const written: string[] = [];
  // This writer notes the types of the nodes written to a project that is no longer open. `push`
  // returns the new length, so the writer reports success once anything has been written.
  registerRecordWriter(async (_, records) => written.push(...records().nodes.map(({ type }) => type)) > 0);
  clearScene();
  openProject('公寓');
  for (const answer of answers) answer();
  await retry;
  expect([left, written]).toEqual([[], ['image', 'image']]);
});

test('a photograph that is deleted while its service is busy is not ordered any more', async () => {
  const generator = await putGenerator(1);
  engine.fates = [
    async () => {
      // The timeout lets the refusal reach the run first, so the photograph disappears in the
      // pause before the repeat. A 429 would be asked once more otherwise; here it stays at one
      // call, with nothing made and nothing failed.
      setTimeout(() => deleteNodes(new Set(['camera 0'])));
      return refusal(429, 'slow down');
    },
  ];
  expect(await ended(runGeneratorNode(generator))).toEqual(['nothing', 0, 0]);
  expect(engine.calls.length).toBe(1);
});

test('a picture that was lost with the application can be asked for again from its own camera', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  const notes: string[] = [];
  const noting = async ({ delivery = '' }) => {
    // The note is read while the request is being answered, which shows that it is kept before the
    // outcome is known. A run cut off at this point can be recovered from it.
    notes.push(engine.kept.get(delivery)?.note ?? '');
    return refused();
  };
  engine.fates = [noting, noting];
  await runGeneratorNode(generator);
  for (const card of errors()) deleteNodes(new Set([card.vdId]));
  // The cards are gone, and an order is put back as one left over from an earlier session.
  // `notes[1]` belongs to the second request, hence the result must be 机位 2 and not the first
  // camera.
  engine.kept.set('lost', { note: notes[1] });
  // This event makes the open project look for orders without a result, and the lost one gets a
  // card.
  dispatchEvent(new Event('project-ready'));
  await vi.waitFor(() => expect(errors().length).toBe(1));
  const [card] = errors();
  expect(card?.vdError).toContain('可能已计费');
  if (card) await retryErrorNode(card);
  expect(labels()).toEqual(['奶油风 · 机位 2']);
});

test('a cancelled run ends at once, keeps what it has, and the next one works', async () => {
  const generator = await putGenerator(4, { concurrency: 2 });
  const never = new Promise<never>(() => {});
  // Two run at a time: the first is answered, then two hang for good. That makes 3 calls and 1
  // result, while the fourth camera is never asked.
  engine.fates = [async () => picture(1), () => never, () => never];
  const run = runGeneratorNode(generator);
  expect(await runGeneratorNode(generator)).toMatchObject({ ending: 'refused', message: '生成节点正在运行' });
  await vi.waitFor(() => expect([results().length, engine.calls.length]).toEqual([1, 3]));
  // The three empty places are the two requests that hang and the one still to be sent.
  expect(document.querySelectorAll('.pending-visual').length).toBe(3);

  cancelNodeWork('generator');
  // There is no `await` between the cancelling and this check: the generator has to be free at
  // once, although two requests will never end.
  expect([workOn(generator), document.querySelectorAll('.pending-visual').length]).toEqual([undefined, 0]);
  expect(generatorStatus(generator)).toBe('已取消 · 已完成 1/4 · 4 机位 × 1 张');
  expect(await ended(run)).toEqual(['cancelled', 1, 0]);
  expect([results().length, errors().length]).toEqual([1, 0]);

  // Cancelling when nothing runs must leave no trace that would stop the next run.
  cancelNodeWork('generator');
  expect(await ended(runGeneratorNode(generator))).toEqual(['made', 4, 0]);
});

test('what still follows of a cancelled run says nothing of the next one', async () => {
  const generator = await putGenerator(1);
  let stored: (() => void) | undefined;
  const { 'img:write': write } = answers;
  answers['img:write'] = async (payload: never) => {
    // Storing is held until `stored` is called, so the first run is cancelled when its picture has
    // come but is not yet written.
    await new Promise<void>((resolve) => (stored = resolve));
    return write?.(payload);
  };
  const first = runGeneratorNode(generator);
  await vi.waitUntil(() => stored);
  cancelNodeWork('generator');
  // The second run gets the plain reply back and can finish while the first still waits for its
  // file.
  answers['img:write'] = write as never;
  await runGeneratorNode(generator);
  stored?.();
  // The picture that was being stored counts for the cancelled run, yet the status below remains
  // that of the second.
  expect(await ended(first)).toEqual(['cancelled', 1, 0]);
  expect(generatorStatus(generator)).toMatch(/^已生成 1\/1/);
});

test('what was sent when the run was cancelled still comes, and nothing else is sent', async () => {
  const generator = await putGenerator(3, { concurrency: 1 });
  let late = () => {};
  engine.fates = [() => new Promise((resolve) => (late = () => resolve(picture(1))))];
  const run = runGeneratorNode(generator);
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  cancelNodeWork('generator');
  expect(await ended(run)).toEqual(['cancelled', 0, 0]);
  // Nothing is done, but one of the three was already sent and is named apart, as it will still
  // come.
  expect(generatorStatus(generator)).toBe('已取消 · 已完成 0/3 · 1 张取消前已下单，自动送到画布 · 3 机位 × 1 张');
  // The place of the request that is under way stays on the canvas; those of the two unsent ones
  // are taken away.
  expect(document.querySelectorAll('.pending-visual').length).toBe(1);
  // Whoever has cancelled can go to another project.
  expect(runningJobs(projectScope())).toBe(0);
  late();
  await vi.waitFor(() => expect(labels()).toEqual(['奶油风 · 机位 1']));
  // One call and one cost entry: the late picture is booked, and the other two cameras were never
  // asked for.
  expect([engine.calls.length, errors(), readCosts()]).toMatchObject([1, [], [{ n: 1 }]]);
});

test.each([
  ['wherever the user is by then', true],
  ['and nobody else who has signed in hears of it', false],
])('what was sent when the run was cancelled comes into its own project, %s', async (_, isTold) => {
  // The account id is the name, so signing in under another name makes another user.
  answers['account:login'] = ({ name }: { name: string }) => ({ ok: true, account: { id: name, email: '', name } });
  await signIn({ name: '林一' });
  const generator = await putGenerator(1);
  let late = () => {};
  engine.fates = [() => new Promise((resolve) => (late = () => resolve(picture(1))))];
  const run = runGeneratorNode(generator);
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  cancelNodeWork('generator');
  await run;
  const written: unknown[] = [];
  // The writer gets the project along with the records, which shows that the late picture goes
  // into 别墅 though 公寓 is open by then.
  registerRecordWriter(async ({ project }, records) => {
    written.push([project.name, records().nodes.map(({ label }) => label)]);
    return true;
  });
  clearScene();
  openProject('公寓');
  if (!isTold) await signIn({ name: '周宁' });
  late();
  await vi.waitFor(() => expect(written).toEqual([['别墅', ['奶油风 · 机位 1']]]));
  await vi.waitFor(() => expect(readCosts()).toHaveLength(1));
  // The picture is written and booked in both cases; only the message depends on whether the user
  // who ordered it is still signed in.
  expect(toasts().includes('「别墅」已取回取消前下单的「奶油风 · 机位 1」')).toBe(isTold);
  expect(canvasNodes()).toEqual([]);
});

test('a result that comes while its generator is away is connected to it when it is back', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  generator.vdRoom = '客厅';
  // The generator is deleted while its second request is being answered, so that picture has no
  // node to be connected to when it comes.
  const leaving = async () => {
    deleteNodes(new Set(['generator']));
    afterMutation();
    return picture(2);
  };
  engine.fates = [async () => picture(1), leaving];
  await runGeneratorNode(generator);
  // The context of a result is found through its connection to the generator. While that is away
  // both give null, including the picture that came before the deletion.
  expect(results().map((node) => generationResultContext(node))).toEqual([null, null]);
  expect(results().map(({ vdRoom }) => vdRoom)).toEqual(['客厅', '客厅']);
  await undo();
  // Undo brings the generator back, and with it the connection to the second picture, which did
  // not exist when the generator was deleted.
  expect(results().map((node) => generationResultContext(node)?.cameraNumber)).toEqual([1, 2]);
});

test('a picture that cannot be stored has a card by which it comes without a new request', async () => {
  const generator = await putGenerator(1);
  answers['img:write'] = () => ({ ok: false, msg: '保存失败：磁盘空间不足' });
  const outcome = await runGeneratorNode(generator);
  const [card] = errors();
  // A picture that is paid for but not stored counts as waiting, not as failed. Its id is that of
  // the order, as there is no node for it yet.
  expect(outcome).toMatchObject({ ending: 'waiting', ids: [card?.vdOrderId], failed: 0 });
  expect(generatorStatus(generator)).toContain('另有 1 张已付费');
  expect(card?.vdError).toContain('图片已经生成，但没有送到画布：保存失败：磁盘空间不足');
  if (!card) return;
  await retryErrorNode(card);
  // The disk is still full, so the retry changes nothing: the same card stays and can be used
  // again.
  expect(errors()).toEqual([card]);

  // Many others have come since: the picture is no longer where it was, but it is kept.
  const before = engine.kept.get(card.vdOrderId);
  engine.kept.set(card.vdOrderId, { ...before, ...picture(5) });
  // The former address can no longer be stored, so a result can come only from the answer now kept
  // under this order.
  answers['img:write'] = ({ dataURL }: { dataURL: string }) =>
    dataURL === before?.reply?.pictures[0]?.address
      ? { ok: false, msg: '图片格式不支持' }
      : { ok: true, name: dataURL, w: 30, h: 20 };
  // An impatient hand.
  await Promise.all([retryErrorNode(card), retryErrorNode(card)]);
  await retryErrorNode(card);
  // There is still only the one call of the first run: every retry worked from what was kept and
  // ordered nothing new.
  expect([errors(), labels(), engine.calls.length]).toEqual([[], ['奶油风 · 机位 1'], 1]);
  expect(generationResultContext(results()[0])?.generatorId).toBe('generator');
});

test.each([
  ['space', {}, '客厅'],
  // A flat's plan is called by none of its rooms.
  ['concept', {}, ''],
  ['concept', { designMode: 'plan' }, ''],
  ['concept', { designMode: 'space' }, '客厅'],
  ['concept', { designMode: 'concept' }, '客厅'],
])('a result is in the room that its picture shows: %s, of %j', async (designMode, made, room) => {
  const generator = await putGenerator(1, { designMode });
  // The photograph is given a room and a context, as if it were itself a result made in the design
  // mode `made`. An empty context stands for one whose mode is unknown.
  Object.assign(nodeById('camera 0') ?? {}, { vdRoom: '客厅', vdGenerationContext: made });
  await runGeneratorNode(generator);
  expect(results().map(({ vdRoom }) => vdRoom)).toEqual([room]);
});

test('without a picture, words are enough: one after the other, until one fails', async () => {
  const generator = buildGeneratorGroup({
    id: 'generator',
    type: 'generator',
    textOnly: true,
    prompt: '海边的木屋',
    params: { engineId: 'custom', model: 'flux-pro', batch: 3, aspect: '1:1' },
  });
  afterMutation();
  // The batch is 3, but only two fates are needed: after the refusal the third picture is not
  // asked for. A further request would succeed and give two results instead of one.
  engine.fates = [async () => picture(1), async () => refusal(400, 'safety system')];
  expect(await ended(runGeneratorNode(generator))).toEqual(['made', 1, 1]);
  expect([errors().length, document.querySelectorAll('.pending-visual').length]).toEqual([1, 0]);
  // The pictures of a run in words share one variant node, however many were asked for.
  expect(nodes.filter(({ type }) => type === 'variant').length).toBe(1);
  expect(errors()[0]?.vdError).toMatch(/^内容没有通过服务商的审核/);
  // The status names only the failure, although one picture was made; the costs still list that
  // one.
  expect(generatorStatus(generator)).toBe('生成失败');
  expect(JSON.stringify(engine.calls[0])).toContain('海边的木屋');
  expect(readCosts()).toMatchObject([{ n: 1 }]);
});

test('a base image for graphic design is asked for in its own words, and stands alone', async () => {
  const generator = await putGenerator(1, { designMode: 'visual', batch: 2, visualPalette: '雾蓝' });
  expect(await runGeneratorNode(generator)).toMatchObject({ ending: 'made', message: '视觉平面已生成 2/2 张底图' });
  const made = canvasNodes().filter((node) => node.vdToolKind === 'visual-plane');
  expect(made.map(({ vdLabel }) => vdLabel)).toEqual(['视觉平面 · 杂志编辑 · 1', '视觉平面 · 杂志编辑 · 2']);
  // No edge leads from the generator to a base image, so there is no context to be found for it.
  expect(generationResultContext(made[0])).toBeNull();
  // The second request is looked at because it has to carry the same words as the first. They are
  // in the JSON body or in a form, depending on how the engine is called.
  const [, second] = engine.calls;
  const words = JSON.stringify(second?.body ?? second?.form);
  expect(words).toContain('主色与色彩秩序：雾蓝。');
  expect(words).toContain('图1是产品、人物或画面主体基准');
});

test('without its subject, no base image is paid for', async () => {
  const generator = await putGenerator(1, { designMode: 'visual' });
  losePicture('camera 0');
  const message = '主体参考图全部读取失败，请检查图片文件是否还在项目里';
  expect(await runGeneratorNode(generator)).toMatchObject({ ending: 'refused', message });
  // No words were given for the image either, so nothing is left to ask for: no call, a single
  // toast, and the same message as status.
  expect([engine.calls, toasts(), generatorStatus(generator)]).toEqual([[], [message], message]);
});

test('the user hears of a style reference that could not be read', async () => {
  const generator = await putGenerator(2);
  // The second photograph is moved from the structure port to the style port, so one subject and
  // one style remain.
  disconnect(({ from }) => from === 'camera 1');
  connect({ from: 'camera 1', to: 'generator', port: 'style' });
  losePicture('camera 1');
  const told = () => toasts().filter((words) => words === '风格参考图读取失败，本次生成没有参照它').length;
  engine.fates = [refused];
  await runGeneratorNode(generator);
  expect(told()).toBe(1);
  const [card] = errors();
  if (card) await retryErrorNode(card);
  // The retry reads the inputs again and tells of the lost style a second time. It makes the
  // picture nevertheless.
  expect([told(), results().length]).toEqual([2, 1]);
});

test('what is marked goes without the style reference, and a base image without what the marks ask for', async () => {
  const generator = await putGenerator(2);
  await putPhotograph({ id: 'style' });
  connect({ from: 'style', to: 'generator', port: 'style' });
  // The marks take the place of `camera 0`, while `camera 1` stays connected unmarked. Both cases
  // therefore occur in the first run.
  disconnect(({ from }) => from === 'camera 0');
  const markedPicture = async () => pictureURL(30, 20, '#ff0000');
  const marks = { sourceId: 'camera 0', isMarked: true, isDrawn: true, instruction: '移除沙发', markedPicture };
  connect({ from: putMarks(marks).vdId, to: 'generator', port: 'structure' });
  await runGeneratorNode(generator);
  expect(toasts()).toContain('「照片 0」按标记修改，没有参照风格图');
  const look = projectLook();
  // From here on only the marked picture is left, which is the case where no picture of the run
  // follows the style reference.
  disconnect(({ from }) => from === 'camera 1');
  await runGeneratorNode(generator);
  // Where all is marked, too, nobody has chosen the style of the panel.
  expect([labels().filter((label) => !label?.startsWith('参考图风格')), projectLook()]).toEqual([[], look]);
  expect(look).not.toContain('风格');
  // A drawing is made in that style, marked or not.
  const drawn: unknown[] = [];
  for (const designMode of ['plan', 'concept'] as const) {
    generator.vdParams.designMode = designMode;
    const { ids } = await runGeneratorNode(generator);
    drawn.push(nodeById(ids[0])?.vdLabel);
  }
  expect(drawn).toEqual(['彩平图 · 极简灰白 · 楼层 1F', '概念 · 剖透视 · 奶油风 · 机位 1']);
  generator.vdParams.designMode = 'visual';
  await runGeneratorNode(generator);
  expect(toasts()).toContain('视觉平面不按标记修改图片，标记里的要求没有发送');
});

test('a generator that is merged while it works is connected with its results once it is back', async () => {
  const generator = await putGenerator(1, { batch: 2, concurrency: 1 });
  let answer = () => {};
  // The second picture is held back so that generator and photograph can be merged while the run
  // is still going.
  engine.fates = [async () => picture(1), () => new Promise((resolve) => (answer = () => resolve(picture(2))))];
  const run = runGeneratorNode(generator);
  await vi.waitFor(() => expect(engine.calls.length).toBe(2));
  setSelection([generator, nodeById('camera 0') ?? generator]);
  toggleCollapseSelection();
  answer();
  await run;
  const group = nodes.find(({ type }) => type === 'collapsed');
  const merged = graphStore().serialize();
  // Every edge now starts at the merged card, also the one to the picture that arrived after the
  // merging.
  expect(merged.map(({ from, to }) => [from, to])).toEqual(results().map(({ vdId }) => [group?.id, vdId]));
  const numbers = () => results().map((result) => generationResultContext(result)?.cameraNumber);

  select(group?.sceneNode ?? null);
  await toggleCollapseSelection();
  // Once expanded, both results find their generator again. Both have camera number 1, being two
  // pictures of one camera, and no work is left on the canvas.
  expect([numbers(), workOnCanvas()]).toEqual([[1, 1], []]);
  // The first undo takes back the expanding and must give the same edges as before; the second
  // takes back the merging itself.
  await undo();
  expect(graphStore().serialize()).toEqual(merged);
  await undo();
  expect([numbers(), workOnCanvas()]).toEqual([[1, 1], []]);
});

test('what is merged into a group comes back for the run that needs it', async () => {
  const generator = await putGenerator(2);
  setSelection(['camera 0', 'camera 1'].flatMap((id) => nodeById(id) ?? []));
  toggleCollapseSelection();
  select(generator);
  expect(await ended(runGeneratorNode(generator))).toEqual(['made', 2, 0]);
  // The run brings the hidden photographs back by itself, but the selection must stay as the user
  // left it.
  expect([labels(), selection()]).toEqual([['奶油风 · 机位 1', '奶油风 · 机位 2'], [generator]]);
});

test('a generator that feeds another stands for its newest results; without any, the other one waits', async () => {
  await putGenerator(2, { concurrency: 1 });
  const next = buildGeneratorGroup({
    id: 'next',
    type: 'generator',
    x: 3000,
    params: { engineId: 'custom', batch: 1, concurrency: 1 },
  });
  afterMutation();
  connect({ from: 'generator', to: 'next', port: 'structure' });
  const message = '「空间渲染」还没有结果，请先生成';
  expect(await runGeneratorNode(next)).toMatchObject({ ending: 'refused', message });
  // The other generator says what it waits for with the same words, whether it is asked beforehand
  // or run.
  expect([engine.calls.length, awaitedInput(next)]).toEqual([0, message]);

  const generator = nodeById('generator') as GeneratorNode;
  await runGeneratorNode(generator);
  await runGeneratorNode(generator);
  // Two runs give four results, and the last two are the newest. Only these may go into the next
  // generator: two pictures with a batch of 1 make two.
  const newest = results().slice(2);
  expect(await ended(runGeneratorNode(next))).toEqual(['made', 2, 0]);
  const made = canvasNodes().filter((node) => isImageNode(node) && node.vdSourceId === 'next');
  expect(made.map((node) => generationResultContext(node)?.sourceNodeId)).toEqual(newest.map(({ vdId }) => vdId));
});

test('a line from a merged card leads to the pictures that were merged', async () => {
  await putGenerator(2);
  disconnect(() => true);
  setSelection(['camera 0', 'camera 1'].flatMap((id) => nodeById(id) ?? []));
  toggleCollapseSelection();
  const generator = nodeById('generator') as GeneratorNode;
  // After merging, the new card is what is selected. The line starts at the card, not at one of
  // the photographs in it.
  connect({ from: selection()[0]?.vdId, to: 'generator', port: 'structure' });
  expect(await ended(runGeneratorNode(generator))).toEqual(['made', 2, 0]);
  // Bringing the photographs back replaces the line from the card. The user must not be told that
  // something was disconnected.
  expect(toasts().filter((words) => words?.includes('断开'))).toEqual([]);
});

test('copies of results can be made anew by the copy of their generator', async () => {
  const generator = await putGenerator(1);
  await runGeneratorNode(generator);
  const all = new Set(canvasNodes().map(({ vdId }) => vdId));
  // The template passes through a plain copy, so nothing of the original nodes can survive in it
  // except data.
  const copies = await instantiateTemplate(clonePlain(templateOfNodes(all, graphStore().serialize())));
  const [copy] = copies.filter((node) => isImageNode(node) && node.vdGenerationContext);
  const [photograph] = copies.filter((node) => node.vdLabel === '照片 0');
  // The copied result has to point to the copied photograph. With the old id it would depend on
  // the original, which may be deleted or in another project.
  expect(generationResultContext(copy)).toMatchObject({ legacy: false, sourceNodeId: photograph?.vdId });
});
