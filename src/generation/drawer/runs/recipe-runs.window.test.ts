/*
 * Runs whole generations through `runGenerate` on a test canvas, with an engine whose answers each
 * test can set, and checks what a user would find afterwards: cards, error cards, pending places,
 * toasts, costs and undo steps. The canvas, the engine and its list of `fates` are shared by the
 * tests, so a fresh project, view and cost log are set up before each one. `fates` are used up in
 * the order of the calls, and a call beyond them gets a picture. Many tests hold a run half-way by
 * not awaiting it, look at or change the canvas, and then let the engine answer.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { select } from '../../../canvas/editing/selection/selection';
import { newGraphStore } from '../../../canvas/graph/open-graph';
import { historyDepth, undo } from '../../../canvas/stage/history/history';
import { registerRecordWriter } from '../../../canvas/stage/into-project';
import { canvasNodes, nodes } from '../../../canvas/stage/node-list';
import { setNodeReferences } from '../../../canvas/stage/node-references';
import { cancelNodeWork, workOn, workOnCanvas } from '../../../canvas/stage/node-work/node-work';
import { projectScope } from '../../../canvas/stage/project-scope';
import { selection } from '../../../canvas/stage/selection';
import { fastVisualNodeRect, isWithin, sharedBox } from '../../../canvas/stage/view/boxes';
import { seenWorld } from '../../../canvas/stage/view/on-screen';
import { setView } from '../../../canvas/stage/view/view';
import { openFreshProject, openProject, openTestNodes, toasts } from '../../../canvas/test-nodes';
import type { NewRecords } from '../../../contract/canvas-state';
import { asRecord, parseJSON } from '../../../contract/plain';
import { isErrorNode } from '../../../orders/failed/error-node';
import { readCosts } from '../../../orders/log/generation-log';
import { retryErrorNode } from '../../../orders/retrying/retry';
import { openTestEngine, picture, refusal } from '../../../orders/test-engine';
import { runningJobs } from '../../../shell/lasting-work';
import { chooseOutput, currentRecipe, editedRecipe, replaceRecipe } from '../../recipes/current-recipe';
import { wholeRecipe } from '../../recipes/recipe';
import { startGeneration } from '../../start-generation';
import { putPhotograph } from '../../test-photographs';
import { isVariantNode } from '../../variants/variant-node';
import { runGenerate } from './run-generate';

const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();

/**
 * Strength 0 is falsy on purpose of the checks below: a card that shows 0 again proves that it was
 * kept and not replaced by a default. Tests that need one picture, or a size, spread this recipe
 * and override `batch` or `size`.
 */
const recipe = wholeRecipe({
  engineId: 'custom',
  model: 'flux-pro',
  batch: 2,
  styleId: 'wabi',
  styleName: '侘寂',
  strength: 0,
});

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  setView({ x: 0, y: 0, scale: 1 });
  // Costs live in local storage and would outlast a fresh project; the tests that add up `n` need
  // to start from nothing.
  localStorage.removeItem('vd_costs');
  // Every picture written is reported as 30×20, whatever was asked for, which is what the size
  // check further down measures.
  answers['img:write'] = ({ dataURL }: { dataURL: string }) => ({ ok: true, name: dataURL, w: 30, h: 20 });
});

/**
 * All photographs share one room, so a reference set for that room concerns each of them.
 */
const photograph = (id: string, y = 0, color?: string) => putPhotograph({ id, y, room: '客厅' }, color);
const cards = () => canvasNodes().filter(isVariantNode);
const errors = () => canvasNodes().filter(isErrorNode);
const places = () => [...document.querySelectorAll('.pending-visual')].map(({ className }) => className);
/**
 * Whole calls as text, so that a test can search the prompt without knowing where in the call it
 * stands.
 */
const asked = () => engine.calls.map((call) => JSON.stringify(call));

test('an image becomes cards below one another, asked for one by one; one undo takes them away', async () => {
  const image = await photograph('a');
  select(image);
  // Not awaited: `runGenerate` reaches `runOrders` without an await on the way, so the pending
  // places, the two jobs and the words on the image are there as soon as the call returns.
  const run = runGenerate([image], recipe);
  expect([places(), runningJobs(projectScope()), workOn(image)?.words]).toEqual([
    ['pending-visual active', 'pending-visual'],
    2,
    '生成中 0/2…',
  ]);
  // A second press changes nothing.
  expect(await runGenerate([image], recipe)).toMatchObject({ ending: 'refused', message: '这张图还在生成' });
  const { ending, ids } = await run;
  expect([ending, ids]).toEqual(['made', cards().map(({ vdId }) => vdId)]);
  expect(cards()).toMatchObject([
    { vdSourceId: 'a', vdStyleName: '侘寂', vdRoom: '客厅', vdRecipe: { strength: 0, styleId: 'wabi' } },
    { vdSourceId: 'a' },
  ]);
  const [first, second] = cards().map((card) => card.position());
  expect([second?.x, (second?.y ?? 0) - (first?.y ?? 0)]).toEqual([first?.x, 408 + 50]);
  expect([engine.calls.length, selection()[0], places(), workOn(image)?.words]).toEqual([2, cards()[0], [], undefined]);
  expect(asked()[0]).toContain('侘寂');
  // No reference is set for the room, so the style goes out as an empty string and the prompt has
  // no part that divides the roles of the pictures.
  expect(asked()[0]).not.toContain('参考图分工');
  expect(readCosts()).toMatchObject([{ engine: 'custom', n: 2, model: 'flux-pro' }]);
  // Both cards share one undo step, although their pictures came one after the other.
  expect(historyDepth().undo).toBe(1);
  await undo();
  expect(nodes.map(({ id }) => id)).toEqual(['a']);
});

test('where another picture lies beside the image, its cards come to where they are seen', async () => {
  setView({ x: 0, y: 200, scale: 0.3 });
  const image = await photograph('a');
  const beside = await photograph('b');
  // The neighbour starts 40 to the right of the image, where a column of cards would otherwise go.
  beside.x(image.width() + 40);
  await runGenerate([image], { ...recipe, batch: 3 });
  const boxes = cards().map(fastVisualNodeRect);
  expect(boxes.filter((box) => isWithin(box, seenWorld()) && !sharedBox(box, fastVisualNodeRect(beside)))).toHaveLength(
    3,
  );
});

test('a room’s reference says what its results look like, but not its own', async () => {
  const [image, reference] = [await photograph('a'), await photograph('style', 600, '#803020')];
  // The reference lies in the same room as the image and is itself generated from, so the second
  // request shows that a picture is not given itself as its style.
  setNodeReferences({ anchor: null, rooms: { 客厅: { nodeId: 'style', version: 7 } } });
  await runGenerate([image, reference], { ...recipe, batch: 1 });
  const [first, second] = asked();
  expect(first).toContain('参考图分工（必须严格执行）：');
  expect(second).not.toContain('参考图分工');
  expect(cards()[0]).toMatchObject({ vdRefVersion: 7, vdRefId: 'style' });
  // With two images the words carry the turn, here 2 of 2, and a closing toast sums up the run; a
  // single image gets neither.
  expect(toasts()).toEqual(expect.arrayContaining(['第2/2张 已生成 1/1 张', '全部 2 张图生成完毕']));
});

test('what has failed leaves a card, by which it is made again there; the others come', async () => {
  const image = await photograph('a');
  let answer = () => {};
  const late = new Promise<void>((resolve) => (answer = resolve));
  // The first picture is refused at once and the second hangs on `late`, which keeps the run going
  // while the retry is pressed. The retry finds the list used up and gets a picture.
  engine.fates = [async () => refusal(400, 'safety system'), () => late.then(() => picture(1))];
  const run = runGenerate([image], recipe);
  await vi.waitFor(() => expect(errors().length).toBe(1));
  const [card] = errors();
  const place = card?.position();
  // As long as others are being made, it waits.
  const retry = card && retryErrorNode(card);
  expect([errors().length, toasts().at(-1)]).toEqual([1, '已排队：当前生成结束后，接着重试这 1 张']);
  answer();
  await run;
  await retry;
  expect([errors(), cards().length, cards().at(-1)?.position()]).toEqual([[], 2, place]);
});

test('what is tried again is asked for as before, unless the drawer has been told otherwise since', async () => {
  const image = await photograph('a');
  const sizes = () => asked().map((text) => /输出(\w+)分辨率/.exec(text)?.[1]);
  const fail = () => {
    // This message names no size, so `giveUpSize` leaves the recipe alone and the size read back
    // afterwards is that of the failed card.
    engine.fates = [async () => refusal(400, 'safety system')];
  };
  const again = async () => {
    const [card] = errors();
    // Emptied so that `sizes()[0]` belongs to this retry and not to an earlier call.
    engine.calls.length = 0;
    if (card) await retryErrorNode(card);
    return sizes()[0];
  };
  fail();
  await runGenerate([image], { ...recipe, batch: 1, size: '2K' });
  // Selecting a picture begins a recipe that nobody has chosen.
  editedRecipe();
  // The first retry has to fail as well, or no error card would be left for the second one.
  fail();
  expect(await again()).toBe('2K');
  // An output chosen in the drawer is spread over the recipe of the card: the card still says 2K,
  // the retry asks for 1K.
  chooseOutput({ size: '1K' });
  expect(await again()).toBe('1K');
});

test('a size that a service refuses is not given up in the recipe of another project', async () => {
  const image = await photograph('a');
  const refused = async () => refusal(400, 'unsupported size');
  // The project changes while the request is under way, and the new one gets the same engine and
  // the same size. Only the check that the old project is still open then keeps `giveUpSize` from
  // setting this recipe to `auto`.
  const leaving = async () => {
    openProject('公寓');
    replaceRecipe({ ...recipe, size: '2K' });
    return refused();
  };
  engine.fates = [leaving, ...Array.from({ length: 20 }, () => refused)];
  await runGenerate([image], { ...recipe, batch: 1, size: '2K' });
  expect(currentRecipe()?.size).toBe('2K');
});

test('a size that a service refuses is given up; one that it does not keep is told of', async () => {
  const image = await photograph('a');
  const large = { ...recipe, batch: 1, size: '2K' };
  // `giveUpSize` compares the failed recipe with the current one and does nothing if their sizes
  // differ, so the current one must be 2K too.
  replaceRecipe(large);
  // Each way to the engine is tried.
  engine.fates = Array.from({ length: 20 }, () => async () => refusal(400, 'unsupported size'));
  await runGenerate([image], large);
  expect(currentRecipe()?.size).toBe('auto');
  expect(toasts()).toContain('该模型可能不支持所选尺寸档，已自动降级为「跟随原图」，请重试');
  engine.fates = [];
  // `large` still asks for 2K although the current recipe is now `auto`. The picture comes with a
  // longer side of 30, less than 0.8 of the 2K edge, so it is kept as a card but told of.
  await runGenerate([image], large);
  expect([cards().length, toasts().includes('实际输出 30×20，未达到 2K 档')]).toEqual([1, true]);
});

test('without the look of its room, a picture is made all the same, and the user knows it', async () => {
  const [image, style] = [await photograph('a'), await photograph('style', 600)];
  setNodeReferences({ anchor: null, rooms: { 客厅: { nodeId: 'style' } } });
  // Both the source and the loaded image are taken away, so that the picture cannot be read from
  // either.
  style.vdSrc = '';
  style.image(undefined);
  await runGenerate([image], { ...recipe, batch: 1 });
  expect([cards().length, toasts()[0]]).toEqual([1, '风格参考图读取失败，本次生成没有参照它']);
  expect(JSON.stringify(engine.calls[0])).not.toContain('图2');
});

test('of an image that cannot be read, nothing is asked for', async () => {
  const message = '原图读取失败，请检查图片文件或磁盘是否还在';
  const image = await photograph('a');
  image.vdSrc = '';
  image.image(undefined);
  await runGenerate([image], recipe);
  // Two error cards without a single call: both tasks of the batch await the same request, and its
  // failure fails each of them.
  expect([engine.calls.length, errors().length, places()]).toEqual([0, 2, []]);
  expect(toasts()).toContain(`生成失败：${message}`);
  // The badge cuts the reason at 30 characters; this one has 21 and is shown whole.
  expect(document.querySelector('.gen-badge')?.textContent).toBe(`生成失败：${message.slice(0, 30)}`);

  const cancelled = runGenerate([image], recipe);
  cancelNodeWork('a');
  // A cancelled run ends as `cancelled`, not as `nothing`, so it puts no reason on the image.
  await cancelled;
  expect(document.querySelector('.gen-badge')).toBeNull();
});

test('pictures come into the project in which they were begun, also those of images whose turn had not come', async () => {
  const images = [await photograph('a'), await photograph('b', 600)];
  let answer = () => {};
  engine.fates = [
    () =>
      new Promise((resolve) => {
        answer = () => resolve(picture(1));
      }),
  ];
  const run = runGenerate(images, { ...recipe, batch: 1 });
  // `answer` is replaced only when the engine is called. Answering earlier would call the empty
  // function, and the run would never end.
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  const written: [string, NewRecords][] = [];
  registerRecordWriter(async ({ project }, records) => {
    written.push([project.name, records()]);
    return true;
  });
  openFreshProject();
  openProject('茶室');
  // The second image is asked for only after this, with the other project open; it relies on what
  // `makeOf` took from the canvas at the start.
  answer();
  await run;
  expect(nodes).toEqual([]);
  expect(written).toMatchObject([
    ['别墅', { nodes: [{ type: 'variant', source: 'a' }] }],
    ['别墅', { nodes: [{ type: 'variant', source: 'b' }] }],
  ]);
});

test('the run of one image can be cancelled, also before its turn; those of the others go on', async () => {
  const images = [await photograph('a'), await photograph('b', 600), await photograph('c', 1200)];
  let answer = () => {};
  engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(1))))];
  const run = runGenerate(images, { ...recipe, batch: 1 });
  await vi.waitFor(() => expect(engine.calls.length).toBe(1));
  // The second image is still waiting for the first, so its work ends without a call, and the
  // third must not wait for it in vain.
  cancelNodeWork('b');
  expect([places().length, workOnCanvas().map(({ nodeId }) => nodeId)]).toEqual([2, ['a', 'c']]);
  answer();
  // One cancelled image makes the whole run count as cancelled, yet the ids of the others are
  // still handed back, in the order of the images.
  expect(await run).toMatchObject({ ending: 'cancelled', ids: cards().map(({ vdId }) => vdId), failed: 0 });
  expect([cards().map(({ vdSourceId }) => vdSourceId), errors()]).toEqual([['a', 'c'], []]);
});

test.each<[string, (order: Record<string, unknown>) => Record<string, unknown>]>([
  ['its page', (order) => order],
  ['an earlier version', ({ arrival, recipe: _, ...order }) => ({ ...order, variant: asRecord(arrival).card })],
])('a picture that outlives %s comes as the card that it was to be', async (_, stored) => {
  // A real run supplies the order with its note; undo and clearing then leave neither card nor
  // order, so the card found later can come only from the one put back under `later`.
  await runGenerate([await photograph('a')], { ...recipe, batch: 1 });
  const [order] = engine.kept.values();
  await undo();
  engine.kept.clear();
  const note = JSON.stringify(stored(asRecord(parseJSON(order?.note ?? ''))));
  engine.kept.set('later', { ...order, note });
  dispatchEvent(new Event('project-ready'));
  await vi.waitFor(() => expect(cards()).toMatchObject([{ vdId: 'later', vdSourceId: 'a', vdRoom: '客厅' }]));
  expect(cards()[0]?.vdRecipe).toMatchObject({ strength: 0, styleId: 'wabi' });
  // One picture from the run and one from the order fetched later; undo does not take back what
  // the first one cost.
  expect(readCosts().reduce((sum, { n }) => sum + n, 0)).toBe(2);
});
