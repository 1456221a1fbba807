/*
 * Runs rerolls and direct picture replacements on a real canvas with its graph and undo history,
 * while the engine and the file calls are stubs. Tests steer these through shared state: `answers`
 * holds the replies to calls, `engine.fates` the outcomes of coming orders, and `size` the
 * dimensions that a stored picture reports. Before each test the project, the graph, `size` and
 * the image write are set anew; any other answer has to be removed by the test that sets it.
 * Orders are counted against a number noted earlier in the same test, as the run that makes the
 * first results also orders.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { moveNodes } from '../../canvas/editing/arranging/moving';
import { deleteNodes } from '../../canvas/editing/history/deletion';
import { select, setSelection } from '../../canvas/editing/selection/selection';
import { picturesGiven } from '../../canvas/graph/given-pictures';
import { connect, graphStore, newGraphStore } from '../../canvas/graph/open-graph';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { type ImageNode, isImageNode } from '../../canvas/kinds/image/image-node';
import { followMutations } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { historyMoment, redo, undo } from '../../canvas/stage/history/history';
import { canvasNodes, nodeById, nodeIndex, nodes } from '../../canvas/stage/node-list';
import { cancelNodeWork, workOn } from '../../canvas/stage/node-work/node-work';
import { selection } from '../../canvas/stage/selection';
import { hands } from '../../canvas/test-hands';
import { openFreshProject, openTestNodes, pictureURL, toasts } from '../../canvas/test-nodes';
import { isErrorNode } from '../../orders/failed/error-node';
import { retryErrorNode } from '../../orders/retrying/retry';
import { openTestEngine, picture } from '../../orders/test-engine';
import { putBackResult } from '../../orders/undone/put-back';
import { undoneResults } from '../../orders/undone/undone-results';
import { type GenerationContext, generationResultContext, storedContext } from '../results/generation-context';
import { runGeneratorNode } from '../runs/run-generator';
import { startGeneration } from '../start-generation';
import { putMarks } from '../test-marks';
import { putGenerator, putPhotograph } from '../test-photographs';
import { replacePicture } from './replace-picture';
import { rerollGeneratedImage } from './reroll';

const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();

/**
 * In pixels, as the stubbed write reports it. It is read at each write, so a test can give the
 * next picture another shape.
 */
let size = { w: 612, h: 408 };

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  size = { w: 612, h: 408 };
  // The data URL serves as the file name, so different pictures get different sources. Set again
  // for each test, because one of them makes writing fail.
  answers['img:write'] = ({ dataURL }: { dataURL: string }) => ({ ok: true, name: dataURL, ...size });
});

/** The results of a run, one for each picture of a room. */
async function results(cameras: number, params: object = {}): Promise<ImageNode[]> {
  // One order at a time, unless `params` says otherwise.
  await runGeneratorNode(await putGenerator(cameras, { concurrency: 1, ...params }));
  return canvasNodes().filter((node): node is ImageNode => isImageNode(node) && isResult(node));
}

const isResult = ({ vdSourceId }: CanvasNode) => vdSourceId === 'generator';
/**
 * An order carries its prompt in a form or in a body, depending on the call. The whole is searched
 * as text, so a test need not know the field.
 */
const lastPrompt = () => JSON.stringify(engine.calls.at(-1)?.form ?? engine.calls.at(-1)?.body);

test('a result is made anew in its place, to go with the others of its run', async () => {
  const [result] = await results(3);
  if (!result) throw new Error('no result');
  // The middle is noted rather than the left edge, because a picture of another shape changes the
  // width of the card.
  const [before, middle] = [result.vdSrc, result.x() + result.width() / 2];
  size = { w: 100, h: 100 };
  expect(await rerollGeneratedImage(result)).toMatchObject({ ending: 'made', ids: [result.vdId] });
  expect(lastPrompt()).toContain('额外提供的 2 张结果图');
  // The card keeps its height of 408, so a square picture makes it 408 wide instead of 612. It
  // shrinks around its middle: the left edge moves by 102.
  expect([result.width(), result.x() + result.width() / 2, result.opacity()]).toEqual([408, middle, 1]);
  expect(result.vdSrc).not.toBe(before);
  // The version keeps the earlier picture with its own pixel size, not with that of the new one.
  expect(result.vdImageVersions).toMatchObject([{ src: before, ow: 612, oh: 408 }]);
  expect(generationResultContext(result)).toMatchObject({ rerollCount: 1, cameraNumber: 1 });
  expect(toasts().at(-1)).toBe('已重绘机位 1 · 同组参考 2 张');

  const made = result.vdSrc;
  await undo();
  // One undo takes back picture, width, place, versions and record together; the count is absent
  // again, not 0.
  expect([result.vdSrc, result.width(), result.x() + result.width() / 2]).toEqual([before, 612, middle]);
  expect([result.vdImageVersions, generationResultContext(result)?.rerollCount]).toEqual([[], undefined]);
  // What was paid for can still be had, whatever is done next.
  const [undone] = undoneResults();
  expect([undone?.src, toasts().at(-1)]).toEqual([made, '已撤销重绘：新图片仍可从图片列表放回']);
  await redo();
  // Redo shows the undone picture on its card again, so it must leave the list of undone ones.
  expect([result.vdSrc, result.width(), generationResultContext(result)?.rerollCount]).toEqual([made, 408, 1]);
  expect(undoneResults()).toEqual([]);
  await undo();
  if (undone) await putBackResult(undone);
  const put = canvasNodes().at(-1);
  // Putting it back adds a card with a record of its own, count 1, while the result goes on
  // showing the earlier picture.
  expect([result.vdSrc, put && generationResultContext(put)?.rerollCount]).toEqual([before, 1]);
});

test.each([['Ctrl+D'], ['Ctrl+C', 'Ctrl+V']])('a result that is copied alone can be made anew: %s', async (...keys) => {
  const [result] = await results(1);
  const generator = nodeById('generator');
  if (!result || !generator) throw new Error('no result');
  select(result);
  for (const key of keys) hands.press(key);
  // Copying ends some time after the key press; the copy is known by being selected in place of
  // the result.
  const copy = await vi.waitUntil(() => selection().find((node) => node !== result));
  // Until then, it is the same picture once more: nobody who works from the results gets it twice.
  expect(picturesGiven(generator)).toEqual([result]);
  expect(await rerollGeneratedImage(copy)).toMatchObject({ ending: 'made', ids: [copy.vdId] });
  // The original is no sibling of its copy, so the prompt asks for no consistency within a group.
  expect(lastPrompt()).not.toContain('同组一致性');
  // With a picture of its own the copy now counts as a further one.
  expect(picturesGiven(generator)).toEqual([result, copy]);
  // Two steps lead back past the reroll and the copying. What is left is the edge into the
  // generator and the one from it to the result; the edge to the copy must be gone.
  for (let step = 0; step < 2; step += 1) await undo();
  expect(
    graphStore()
      .edgesFor('generator')
      .map(({ to }) => to),
  ).toEqual(['generator', result.vdId]);
});

test.each([
  ['plan', '室内设计平面表现图'],
  ['concept', '概念室内效果图'],
])('a %s is made anew as one', async (designMode, words) => {
  // Two results, so that there would be a sibling to refer to: its absence from the prompt is due
  // to the design mode, not to a lone picture.
  const [result] = await results(2, { designMode });
  if (result) await rerollGeneratedImage(result);
  expect(lastPrompt()).toContain(words);
  expect(lastPrompt()).not.toContain('同组一致性');
});

test('a result whose record says next to nothing is made anew, and keeps no other from it', async () => {
  const [result] = await results(2);
  // Most fields are absent and the prompt is a number, so the record has to be read without
  // relying on its shape.
  const stored = { version: 1, generatorId: 'generator', designMode: 'space', engineId: 'custom', prompt: 5 };
  const poor = await putPhotograph({ id: 'poor', generationContext: { ...stored, sourceNodeId: 'camera 0' } });
  connect({ from: 'generator', to: 'poor', port: 'source', role: 'result' });
  // Both ways round: the poor record is first the one made anew, then a sibling of the other
  // result.
  for (const node of [poor, result]) {
    expect(node && (await rerollGeneratedImage(node))).toMatchObject({ ending: 'made', ids: [node?.vdId] });
  }
});

test('an undo that is faster than the new picture leaves the card as it was', async () => {
  const node = await putPhotograph({ id: 'a' });
  // Holds the thumbnail reading open until `read` is called, so that the undo surely comes in
  // between.
  let read = () => {};
  const slow = new Promise<{ ok: false }>((resolve) => (read = () => resolve({ ok: false })));
  answers['thumb:read'] = () => slow;
  // Not awaited on purpose: the replacement is under way when the undo runs.
  const coming = replacePicture(node, { name: 'new.png', w: 300, h: 100 }, {} as GenerationContext, historyMoment());
  await undo();
  read();
  await coming;
  delete answers['thumb:read'];
  // The late reading must not give the card the shape of the new picture, which would be 1224
  // wide.
  expect([node.width(), node.vdOw]).toEqual([612, 60]);

  const pictures = [300, 100].map((w) => ({ name: `${w}.png`, w, h: 100 }));
  // Both start at once, and each has to be an undo step of its own. One undo leads back to the
  // picture of 300 by 100, which at a height of 408 is 1224 wide.
  await Promise.all(pictures.map((each) => replacePicture(node, each, {} as GenerationContext, historyMoment())));
  await undo();
  expect([node.width(), node.vdOw]).toEqual([1224, 300]);
});

test('a picture that comes back is unsaved from the moment at which its card has it, however long that reads', async () => {
  const node = await putPhotograph({ id: 'a' });
  await replacePicture(node, { name: 'new.png', w: 60, h: 40 }, {} as GenerationContext, historyMoment());
  await undo();
  let read = () => {};
  answers['thumb:read'] = () => new Promise((resolve) => (read = () => resolve({ ok: false })));
  // Removed even when an expectation fails, or the later tests would wait for a reading that does
  // not end.
  onTestFinished(() => void delete answers['thumb:read']);
  const changes = vi.fn();
  onTestFinished(followMutations('save', changes));
  const coming = redo();
  // The card has its source back while the thumbnail is still being read.
  await vi.waitFor(() => expect(node.vdSrc).toBe('new.png'));
  // The number is taken now, before `read`, so a save that is only announced after the reading
  // would not be counted.
  const { length } = changes.mock.calls;
  read();
  await coming;
  expect(length).toBe(1);
});

test('a new picture that came after an undo is not lost when the undone one is shown again', async () => {
  const node = await putPhotograph({ id: 'a' });
  const names = [node.vdSrc, 'first.png', 'late.png'];
  // The default is worked out at each call, so without a second argument the picture counts as
  // asked for right now.
  const show = (name: string, asked = historyMoment()) =>
    replacePicture(node, { name, w: 60, h: 40 }, {} as GenerationContext, asked);
  const listed = () => names.filter((name) => undoneResults().some(({ src }) => src === name));
  await show('first.png');
  const asked = historyMoment();
  await undo();
  // Asked for before the undo, though it arrives after it.
  await show('late.png', asked);
  const seen = [];
  // The late picture has slipped in below the undone one, so the history runs from the earlier
  // picture to the late one to the first. Each row holds what the card shows, then the undone
  // pictures in the order of `names`.
  for (const step of [redo, undo, undo, redo, redo]) {
    await step();
    seen.push([node.vdSrc, ...listed()]);
  }
  const [before, first, late] = names;
  expect(seen).toEqual([
    [first, late],
    [late, first],
    [before, first, late],
    [late, first],
    [first, late],
  ]);
});

test('a picture that is moved while it is made anew in another shape comes back to its place by undo', async () => {
  const node = await putPhotograph({ id: 'a', x: 0 });
  const places = [node.x()];
  const asked = historyMoment();
  // The move is a step of its own, made after the picture was asked for and before it comes.
  moveNodes([node], new Map([['a', { x: 1000, y: 0 }]]), '');
  await replacePicture(node, { name: 'new.png', w: 100, h: 100 }, {} as GenerationContext, asked);
  for (const step of [undo, undo, redo, redo]) {
    places.push(node.x());
    await step();
  }
  // The new card is 408 wide instead of 612, so its left edge lies 102 further right: 1102 after
  // the move to 1000. The first undo takes back only the move and gives 102, the second the
  // picture and gives 0; redo goes the same way up again.
  expect([...places, node.x()]).toEqual([0, 1102, 102, 0, 102, 1102]);
});

test('a change that only marks can show is not ordered without them', async () => {
  const [result] = await results(1);
  if (!result) throw new Error('no result');
  // The record depends on a mark node that is not on the canvas.
  const made = { referenceKind: 'mark', markNodeId: 'gone', markInstruction: '仅移除标记区域内的对象' };
  result.vdGenerationContext = { ...storedContext(result), ...made };
  const orders = engine.calls.length;
  expect(await rerollGeneratedImage(result)).toMatchObject({ ending: 'nothing', failed: 1 });
  // The request fails while it is being prepared, so the engine sees no further call.
  expect([engine.calls.length, toasts().at(-1)]).toEqual([orders, '单张重绘失败：标记图已不在或读取失败，没有下单']);
});

test('where the engine of a result has no key any more, another one makes it anew', async () => {
  const [result] = await results(1);
  if (!result) throw new Error('no result');
  // An engine for which no key is stored here, while the one of the run has one.
  result.vdGenerationContext = { ...storedContext(result), engineId: 'volc' };
  const orders = engine.calls.length;
  expect(await rerollGeneratedImage(result)).toMatchObject({ ending: 'refused' });
  const other = page.getByRole('button', { name: /^改用自定义/, includeHidden: true });
  // Clicked by an event of its own, as the button may be hidden from the page's own look-up.
  (await vi.waitFor(() => other.element())).dispatchEvent(new MouseEvent('click', { bubbles: true }));
  const anew = { engineId: 'custom', rerollCount: 1 };
  // The second try is started by the click and nobody hands its promise over, so the record is
  // polled. The refused try does not count: the reroll count is 1.
  await vi.waitFor(() => expect(generationResultContext(result)).toMatchObject(anew));
  expect(engine.calls.length).toBe(orders + 1);
});

test('a new picture that cannot be stored is not paid for again: it comes by its card', async () => {
  const [result] = await results(2);
  if (!result) throw new Error('no result');
  const before = [result.vdSrc, engine.calls.length];
  const { 'img:write': write } = answers;
  // The engine delivers, and only the writing to disk fails.
  answers['img:write'] = () => ({ ok: false, msg: '保存失败：磁盘空间不足' });
  const outcome = await rerollGeneratedImage(result);
  const card = canvasNodes().find(isErrorNode);
  expect(outcome).toMatchObject({ ending: 'waiting', ids: [card?.vdOrderId] });
  expect(card?.vdError).toContain('不会重复计费');
  answers['img:write'] = write as never;
  if (card) await retryErrorNode(card);
  // Two tries, but one order: the retry uses the picture that was already delivered. The result
  // keeps its own, since the new one comes as a further card.
  expect([result.vdSrc, engine.calls.length - 1]).toEqual(before);
  const made = nodes.at(-1)?.sceneNode;
  expect(made?.vdLabel).toBe('奶油风 · 机位 1 · 重绘');
  expect(generationResultContext(made)).toMatchObject({ cameraNumber: 1, rerollCount: 1 });
});

test('a failure leaves the result as it was; one that is deleted meanwhile does not take the new picture with it', async () => {
  const [result] = await results(1);
  if (!result) throw new Error('no result');
  const before = result.vdSrc;
  engine.fates = [async () => ({ ok: false, msg: '连接中断', failure: 'broken' })];
  await rerollGeneratedImage(result);
  // Neither the work nor its dimming may stay behind on the card.
  expect([result.vdSrc, workOn(result), result.opacity()]).toEqual([before, undefined, 1]);
  expect(toasts().at(-1)).toMatch(/^单张重绘失败：/);

  engine.fates = [
    async () => {
      // The result goes while the engine is still at work, so it is not found when the picture is
      // to be placed, and a card of its own takes it.
      deleteNodes(new Set([result.vdId]));
      return picture(9);
    },
  ];
  await rerollGeneratedImage(result);
  expect(nodeIndex.has(result.vdId)).toBe(false);
  expect(nodes.filter(({ sceneNode }) => isResult(sceneNode)).map(({ sceneNode }) => sceneNode.vdLabel)).toEqual([
    '奶油风 · 机位 1 · 重绘',
  ]);
});

test('another try makes a result anew that was merged into a card meanwhile, also after a crash', async () => {
  const [result, other] = await results(2);
  if (!result || !other) throw new Error('no results');
  engine.fates = [async () => ({ ok: false, msg: '连接中断', failure: 'broken' })];
  await rerollGeneratedImage(result);
  const card = canvasNodes().find(isErrorNode);
  if (!card) throw new Error('no card');
  // All that is known of it then.
  card.vdSourceId = 'generator';
  setSelection([result, other]);
  // Folds both results into one card, so the retry has to find the result inside it.
  toggleCollapseSelection();
  const before = [result.vdSrc, engine.calls.length];
  await retryErrorNode(card);
  // Looked up again by id, as the node from before the merge need not be the one that now stands
  // for it.
  const now = nodeById(result.vdId);
  // The first order brought no picture, so this retry does order once more.
  expect([now && isImageNode(now) && now.vdSrc !== before[0], engine.calls.length - 1]).toEqual([true, before[1]]);
  // The picture went into the merged result; a further card would make three.
  expect(canvasNodes().filter(isResult)).toHaveLength(2);
});

test('a result that is locked while it is made anew is kept, and the new picture comes beside it', async () => {
  const [result] = await results(1);
  if (!result) throw new Error('no result');
  const { vdSrc: kept } = result;
  engine.fates = [
    async () => {
      // Locked only after the order has gone out, which a check at the start alone would miss.
      result.vdConfirmed = true;
      return picture(9);
    },
  ];
  await rerollGeneratedImage(result);
  expect([result.vdSrc, nodes.at(-1)?.sceneNode.vdLabel]).toEqual([kept, '奶油风 · 机位 1 · 重绘']);
});

test('a result that leaves the canvas and is back is still seen to be made anew, until that is cancelled', async () => {
  const [result] = await results(1);
  if (!result) throw new Error('no result');
  const before = result.vdSrc;
  const asked = engine.calls.length;
  // Never settles, so the order stays open until the test cancels it.
  engine.fates = [() => new Promise(() => {})];
  const run = rerollGeneratedImage(result);
  await vi.waitFor(() => expect(engine.calls.length).toBe(asked + 1));
  deleteNodes(new Set([result.vdId]));
  await undo();
  const again = nodeById(result.vdId);
  // The dimming and the words belong to the work under that id, and have to show on the node that
  // undo brought back.
  expect([again?.opacity(), again && workOn(again)?.words]).toEqual([0.45, '正在重绘机位 1 · 暂无同组参考']);
  cancelNodeWork(result.vdId);
  expect(await run).toMatchObject({ ending: 'cancelled', ids: [] });
  // Cancelling is no failure: the earlier picture stays, and no error card appears.
  expect([again?.opacity(), result.vdSrc, canvasNodes().some(isErrorNode)]).toEqual([1, before, false]);
});

test('what is marked on a photograph after a result was made is not asked for again with that', async () => {
  const [result] = await results(1);
  if (!result) throw new Error('no result');
  const markedPicture = vi.fn(async () => pictureURL(6, 4, '#ff0000'));
  putMarks({ sourceId: 'camera 0', isMarked: true, isDrawn: true, instruction: '移除沙发', markedPicture });
  // The record names a mark node, but not that the result was made from its marks.
  const made = { markNodeId: 'marks', markSourceNodeId: 'camera 0' };
  result.vdGenerationContext = { ...storedContext(result), ...made };
  expect(await rerollGeneratedImage(result)).toMatchObject({ ending: 'made' });
  expect([markedPicture.mock.calls.length, lastPrompt().includes('沙发')]).toEqual([0, false]);
  result.vdGenerationContext = { ...storedContext(result), ...made, referenceKind: 'mark' };
  await rerollGeneratedImage(result);
  // One reading over both rerolls: the first took none, and only the kind `mark` in the second
  // record asks for it.
  expect(markedPicture).toHaveBeenCalledOnce();
});
