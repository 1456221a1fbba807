/*
 * Runs paid picture features through a table of mishaps and checks two things: what the canvas
 * shows at the end, and how many orders reached the service. FEATURES builds the nodes a feature
 * needs and gives back a function that starts the work, while EVENTS plays a mishap around that
 * function. The test at the end crosses the two tables, sets the counters to zero after the setup
 * and hands each play a Trial. A play steers the test engine through `engine.fates`, `engine.kept`
 * and `answers`, and judges the canvas with `comes`, which counts pictures whose source is not in
 * `before`. Since the engine, `before` and `number` are shared by the tests, the order of setup,
 * reset and play matters.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { deleteNodes } from '../canvas/editing/history/deletion';
import { setSelection } from '../canvas/editing/selection/selection';
import { toggleCollapseSelection } from '../canvas/kinds/groups/collapse';
import { expandCollapsedCard } from '../canvas/kinds/groups/expand';
import { groupsOnCanvas } from '../canvas/kinds/groups/group-node';
import { afterMutation } from '../canvas/stage/after-mutation';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { clearScene } from '../canvas/stage/clearing';
import { redo, undo } from '../canvas/stage/history/history';
import { registerRecordWriter } from '../canvas/stage/into-project';
import { loadImageElement } from '../canvas/stage/media/pictures';
import { mediaNodeSource } from '../canvas/stage/media/sources';
import { presentNodes } from '../canvas/stage/merged-nodes';
import { canvasNodes, nodeById } from '../canvas/stage/node-list';
import { cancelNodeWork, followNodeWork } from '../canvas/stage/node-work/node-work';
import { requireProject } from '../canvas/stage/project-scope';
import { openFreshProject, openProject, pictureURL, putNode, toasts } from '../canvas/test-nodes';
import type { NodeRecord } from '../contract/canvas-state';
import { asRecord, parseJSON } from '../contract/plain';
import type { Delivery, ServiceCall, ServiceReply } from '../contract/services';
import { runSoftPlant } from '../deliverables/planting/run-planting';
import { LEFT, openTestPlanting, putCard } from '../deliverables/planting/test-planting';
import { runGenerate } from '../generation/drawer/runs/run-generate';
import { buildGeneratorGroup } from '../generation/generator/generator-node';
import { wholeRecipe } from '../generation/recipes/recipe';
import { rerollGeneratedImage } from '../generation/reroll/reroll';
import { generationResultContext } from '../generation/results/generation-context';
import { runGeneratorNode } from '../generation/runs/run-generator';
import { startGeneration } from '../generation/start-generation';
import { putGenerator, putPhotograph } from '../generation/test-photographs';
import { runHdUpscale } from '../generation/upscaling/run-upscale';
import { isErrorNode } from '../orders/failed/error-node';
import { retryErrorNodes } from '../orders/retrying/retry';
import { refusal } from '../orders/test-engine';
import { errorDetail } from '../providers/calls';
import { saveConfig } from '../providers/engine-configs';
import { saveAllWork, unsavedProjects } from '../shell/lasting-work';
import { createToolNode } from '../tools/create-tool';
import { isInpaintNode } from '../tools/inpainting/inpaint-card';
import { runInlineInpaint } from '../tools/inpainting/run-inpaint';
import { runLayerSeparation } from '../tools/layers/separate-layers';
import { sentIn } from '../tools/masked-edit/test-pictures';
import { repairPoles } from '../tools/panorama/repair/run-poles';
import { startTools } from '../tools/start-tools';

const { answers, engine } = openTestPlanting();
startGeneration();
startTools();

/**
 * The data address itself serves as the file name, so two pictures with different content never
 * get the same name. Width and height are fixed at 30 by 20, whatever was written.
 */
const write = ({ dataURL }: { dataURL: string }) => ({ ok: true, name: dataURL, w: 30, h: 20 });
/**
 * Taken before the spies below exist. The replacements call these two, and calling
 * `window.setTimeout` from its own replacement would never end.
 */
const { setTimeout: wait, setInterval: repeat } = window;
/** So long, in milliseconds, workers may take. */
const ASIDE = [20_000, 120_000];

// Set again for each test, because a play may leave another answer behind: 'a full disk' replaces
// `img:write`.
beforeEach(() => {
  engine.usual = done;
  answers['img:write'] = write;
  answers['topaz302:upscale'] = asJob;
  for (const id of ['volc', 'topaz302']) saveConfig(id, { apiKey: 'any', baseURL: 'https://service.example/api/v3' });
  // Nobody waits long for a service that is busy, or for room on a disk.
  const soon = (ms = 0) => (ASIDE.includes(ms) ? ms : Math.min(ms, 60));
  // Shortens waits to 60 ms at most, so a pause of 5,000 ms takes 60, while 20,000 and 120,000
  // stay as they are. If those two were cut as well, a limit on slow work would run out while the
  // work is still going on.
  vi.spyOn(window, 'setTimeout').mockImplementation(((run: () => void, ms?: number) => wait(run, soon(ms))) as never);
  vi.spyOn(window, 'setInterval').mockImplementation(((run: () => void, ms?: number) =>
    repeat(run, soon(ms))) as never);
});
// Puts the real timers back, so that the next `beforeEach` spies on them and not on a spy.
afterEach(() => vi.restoreAllMocks());

/** A service that makes jobs treats its orders as the others do. */
async function asJob({ imageDataURL, delivery }: { imageDataURL: string; delivery: string }): Promise<unknown> {
  // Passes the job on as an ordinary service call. That way the upscale meets the same fates and
  // is counted in the same `engine.calls` as the other features; only the answer has to be put
  // into the form of a job.
  const call = { engine: 'topaz302', url: '', limit: 0, body: { imageDataURL }, delivery };
  const answer = (await answers['service:call']?.(call as never)) as Awaited<ReturnType<typeof engine.usual>>;
  // No reply at all, as with a broken connection. There is no status to report then, only the
  // failure and no time worked.
  if (!answer.ok) return { ok: false, message: answer.msg, about: { failure: 'broken', worked: 0 } };
  const { status, pictures, worked = 0 } = answer.reply;
  if (status < 300) return { ok: true, dataURL: pictures[0]?.address, taskId: '1' };
  // The status and the time worked go along with the message, since the caller has to tell a plain
  // refusal from a failure that may have cost something.
  return { ok: false, message: errorDetail(answer.reply), about: { status, worked } };
}

/**
 * Goes up with each good answer and each restart, and is never set back. It keeps shades and
 * project names apart.
 */
let number = 0;

/** How a service answers that does what it was asked, in the size of what it was sent. */
async function done(call: ServiceCall): Promise<{ ok: true; reply: ServiceReply }> {
  // The answer takes the size of the first picture sent. An order from words alone sends none and
  // gets 30 by 20.
  const [sent] = sentIn(call).pictures;
  const { width: w, height: h } = sent ? await loadImageElement(sent) : { width: 30, height: 20 };
  number += 1;
  // Gives each answer its own green, because pictures are told apart by their source. The number
  // runs from 100 to 199, which is always two hex digits: the first answer has 101, so 65, and the
  // colour is #006500. After a hundred answers the shades repeat.
  const shade = `#00${(100 + (number % 100)).toString(16)}00`;
  const pictures = [{ address: pictureURL(w, h, shade), size: { w, h } }];
  if (call.engine !== 'volc') return { ok: true, reply: { status: 200, type: 'image/png', text: '', pictures } };
  // The second picture has the same green with 80 added as its alpha, about half transparent, so
  // its address differs from the first. Only `volc` answers with two, which is why `picturesOf`
  // expects two for 图像分层.
  pictures.push({ address: pictureURL(w, h, `${shade}80`), size: { w, h } });
  const data = pictures.map(({ address }) => ({ b64_json: address, size: `${w}x${h}` }));
  return { ok: true, reply: { status: 200, type: 'application/json', text: JSON.stringify({ data }), pictures } };
}

/** Confirms what a dialog asks, if there is one. */
function press(name: RegExp): void {
  const buttons = [...document.querySelectorAll<HTMLElement>('.dialog-card button')];
  // Clicks only the first button that fits and does nothing if there is none, so it can be called
  // again and again while a dialog is still on its way.
  buttons.find(({ textContent }) => name.test(textContent ?? ''))?.click();
}

/** What is paid for, as the user begins it. */
interface Begun {
  /** The node that works, or whose picture is taken. */
  id: string;
  /**
   * Begins the work anew at each call. Some plays call it twice, so it must not depend on being
   * used once.
   */
  run(): Promise<unknown>;
}

/**
 * Returns a function and not a node, so the generator is put on the canvas only when a test asks
 * for it, in that test's own project.
 */
const generator = (params: object) => async (): Promise<Begun> => {
  const node = await putGenerator(1, params);
  return { id: node.vdId, run: () => runGeneratorNode(node) };
};

const FEATURES = {
  空间渲染: generator({}),
  平面表现: generator({ designMode: 'plan' }),
  概念效果图: generator({ designMode: 'concept' }),
  视觉平面: generator({ designMode: 'visual' }),
  async 文生图() {
    const params = { engineId: 'custom', model: 'flux-pro', batch: 1 };
    const node = buildGeneratorGroup({ id: 'generator', type: 'generator', textOnly: true, prompt: '木屋', params });
    afterMutation();
    return { id: node.vdId, run: () => runGeneratorNode(node) };
  },
  async 配方() {
    const image = await putPhotograph({ id: 'camera 0' });
    const recipe = wholeRecipe({ engineId: 'custom', model: 'flux-pro', batch: 1 });
    return { id: image.vdId, run: () => runGenerate([image], recipe) };
  },
  async 重绘此张() {
    // A whole generation has to run first, because a reroll needs a result. Its order and its
    // picture don't count: the test empties the calls and fills `before` only after this setup.
    await runGeneratorNode(await putGenerator(1));
    const result = canvasNodes().find((node) => generationResultContext(node));
    if (!result) throw new Error('no result');
    return { id: result.vdId, run: () => rerollGeneratedImage(result) };
  },
  async 局部重绘() {
    const card = createToolNode('inpaint', await putPhotograph({ id: 'camera 0' }));
    if (!isInpaintNode(card)) throw new Error('it repaints');
    // Pairs both x values with both y values, which gives the four corners (0.1, 0.6), (0.1, 0.9),
    // (0.4, 0.6) and (0.4, 0.9).
    const points = [0.1, 0.4].flatMap((x) => [0.6, 0.9].map((y) => ({ x, y })));
    card.vdInlineOps = [{ type: 'rect', points, on: 'picture' }];
    return { id: card.vdId, run: () => runInlineInpaint(card, '换成绿植') };
  },
  async 软装植入() {
    const card = await putCard([{ id: 'a', name: '沙发', box: LEFT }]);
    return { id: card.vdId, run: () => runSoftPlant(card) };
  },
  async 图像分层() {
    const image = await putPhotograph({ id: 'camera 0' }, '#7a8c99', { width: 600, height: 600 });
    const run = () => {
      // Not awaited yet, because the work waits for the dialog that the next line confirms. The
      // dialog must be open by the time this call returns, or `press` finds no button.
      const separating = runLayerSeparation(image);
      press(/确认/);
      return separating;
    };
    return { id: image.vdId, run };
  },
  async 全景修复() {
    const size = { width: 800, height: 400 };
    const image = await putPhotograph({ id: 'camera 0' }, '#0000c0', size);
    const card = createToolNode('panorama', image);
    const address = image.vdSrc;
    const panorama = {
      from: image,
      picture: { source: address, rotation: 0, flipX: false, flipY: false },
      address,
      size,
    };
    const option = { engineId: 'custom', model: 'flux-pro', label: '' };
    return { id: card.vdId, run: () => repairPoles(card, panorama as never, option as never) };
  },
  async 高清放大() {
    const image = await putPhotograph({ id: 'camera 0' });
    return { id: image.vdId, run: () => runHdUpscale([image], '2k', () => {}, { engineId: 'topaz302' }) };
  },
} satisfies Record<string, () => Promise<Begun>>;

type Feature = keyof typeof FEATURES;

/** Its service has two pictures in one answer. */
const picturesOf = (feature: Feature) => (feature === '图像分层' ? 2 : 1);
/** What was there stays, and is no failure that a card has to tell of. */
const leavesNoCard = (feature: Feature) => feature === '重绘此张';
/** One of each sort is asked for again in whatever way: a run's, one of several sources, a tool's, and one after another. */
const isNoExample = (feature: Feature) => !['空间渲染', '高清放大', '局部重绘', '软装植入'].includes(feature);
/** Nobody can cancel it on the canvas. */
const isUnstoppable = (feature: Feature) => feature === '高清放大';

const pictures = () => presentNodes().filter(({ vdType }) => /image|variant/.test(vdType));
/**
 * Stands in for a photograph's source in 'a drive that is away'. It is in no list of earlier
 * sources, so `made` has to leave it out by name, or the photograph would pass for a new picture.
 */
const AWAY = 'content-away.jpg';
/**
 * Sources that were there before the work began. The test fills it after the setup, and a play
 * that adds a photograph of its own must add that source too.
 */
let before: string[] = [];
/**
 * Compares sources and not nodes, so a picture still counts as the same one after it was merged,
 * expanded or brought back by undo.
 */
const made = () => pictures().filter((node) => ![...before, AWAY].includes(mediaNodeSource(node)));
const cards = () => canvasNodes().filter(isErrorNode);

interface Trial extends Begun {
  feature: Feature;
  /** Ends when the canvas has the pictures, and no card; or when it has only a card that says this. */
  comes(what: 'pictures' | 'nothing' | RegExp): Promise<void>;
}

const BILLED = /可能已计费/;
/**
 * A function, so that it can be put into `engine.fates` as it is. One fate is used up per order,
 * and later orders get `engine.usual`.
 */
const refused = async () => refusal(400, 'safety system');

/** A photograph that has nothing to do with it. */
async function putAnother(): Promise<void> {
  before.push(mediaNodeSource(await putPhotograph({ id: 'camera 9', y: 5000 }, '#0a0b0c')));
}

/** A service that answers when it is told. */
function held(): () => void {
  // Does nothing until the service has been called, for only then is there a promise to resolve.
  // Whoever holds an answer must wait for the order to show in `engine.calls` before releasing it;
  // released too early, the order would never end.
  let answer = () => {};
  engine.fates = [(call) => new Promise((resolve) => (answer = () => resolve(done(call))))];
  // Looks `answer` up when it is called. Returning `answer` itself would hand out the empty
  // function from the start.
  return () => answer();
}

async function mergeWithAnother(merged: readonly CanvasNode[]): Promise<void> {
  const other = await putPhotograph({ id: 'camera 9', y: 5000 });
  // Without this the added photograph would be counted as a picture that the work has made.
  before.push(mediaNodeSource(other));
  setSelection([...merged, other]);
  toggleCollapseSelection();
}

/** Fails, and is asked for by its card. Ends when the service has that order, which it answers when it is told. */
async function tryAgain({ run }: Trial, fate?: typeof refused, meanwhile = async () => {}) {
  engine.fates = [refused];
  await run();
  // Runs between the failure and the second try, when the card is there and no order is out. Plays
  // use this moment to merge the card or its source.
  await meanwhile();
  const answer = held();
  // Takes the place of the held answer, so the function returned as `answer` has nothing to
  // release in that case.
  if (fate) engine.fates = [fate];
  // Not awaited, since it can't end before the held answer is released, and that is up to the
  // caller.
  const ending = retryErrorNodes(cards());
  // The dialog of an upscale may open only after a while, so each round presses again. Two calls
  // are the refused order and the new one.
  await vi.waitFor(() => {
    press(/开始放大/);
    expect(engine.calls.length).toBe(2);
  });
  // The promise travels inside an array. Returned by itself, it would be awaited along with this
  // function, and a play could never reach its `answer()`.
  return [answer, ending] as const;
}

/** The next start after a crash, which has left an order on the disk, and these nodes in the project. */
async function startAnew(order: Partial<Delivery> = {}, ...nodes: NodeRecord[]): Promise<void> {
  // A new name for each restart, so that no earlier project is opened again by chance.
  number += 1;
  const name = `重新打开 ${number}`;
  openFreshProject();
  openProject(name);
  for (const node of nodes) await putNode(node);
  engine.kept.clear();
  // The order still names the project it was made in. Its note is rewritten with the new project
  // and folder, because otherwise it would belong to a project that is not open.
  const note = { ...asRecord(parseJSON(order.note ?? '')), projectId: name, folder: requireProject()?.project.path };
  engine.kept.set(`left in ${name}`, { ...order, note: JSON.stringify(note) });
  // Comes last: the nodes and the kept order must be in place before the page is told that a
  // project is ready.
  dispatchEvent(new Event('project-ready'));
}

/** What happens, and how many orders go out. */
const EVENTS: Record<string, { orders: number; skip?(feature: Feature): boolean; play(trial: Trial): Promise<void> }> =
  {
    'nothing, and undo': {
      orders: 1,
      async play({ run, comes }) {
        await run();
        await comes('pictures');
        await undo();
        await comes('nothing');
        await redo();
        await comes('pictures');
      },
    },
    'a 500 that comes late': {
      orders: 1,
      async play({ run, comes }) {
        const { reply } = refusal(500, 'upstream failed: unknown field');
        // The reply carries 10,000 as time worked. The service had been busy before it failed, so
        // the card must speak of a possible charge, and the single order shows that nothing was
        // sent again by itself.
        engine.fates = [async () => ({ ok: true, reply: { ...reply, worked: 10_000 } })];
        await run();
        await comes(BILLED);
        // No dot matches a line break here, so what the service said has to stand in the first
        // line of the card.
        expect(cards()[0]?.vdError).toMatch(/^.*upstream failed/);
      },
    },
    'too many requests, for a while': {
      orders: 4,
      async play({ run, comes }) {
        // Three refusals for being too busy, and then the usual answer: four orders in all,
        // without a card and without anyone asking again.
        engine.fates = Array.from({ length: 3 }, () => async () => refusal(429, 'slow down'));
        await run();
        await comes('pictures');
      },
    },
    'a connection that breaks': {
      orders: 1,
      async play({ run, comes }) {
        engine.fates = [async () => ({ ok: false, msg: '连接中断', failure: 'broken' })];
        await run();
        await comes(BILLED);
      },
    },
    'a refusal, and another try': {
      orders: 2,
      async play({ run, comes, feature }) {
        engine.fates = [refused];
        await run();
        // A reroll leaves the old picture and no card, so only the toast, checked next, tells of
        // the refusal.
        await comes(leavesNoCard(feature) ? 'nothing' : /没有通过服务商的审核。\n请调整/);
        expect(toasts().join()).toContain('没有通过服务商的审核');
        // Without a card there is nothing to retry, so the work is begun again. The list of cards
        // on the next line is then empty, and the count stays at two orders.
        if (leavesNoCard(feature)) await run();
        await retryErrorNodes(cards());
        // Some ask first by whom.
        press(/开始放大|智能修复/);
        await comes('pictures');
        await undo();
        // Undo takes back the second try only, so the card of the first one has to return with its
        // message.
        await comes(leavesNoCard(feature) ? 'nothing' : /没有通过服务商的审核/);
        await redo();
        await comes('pictures');
      },
    },
    'a refusal whose card is merged, and the same once more': {
      orders: 2,
      // By a recipe, each press is for more pictures.
      skip: (feature) => feature === '配方' || leavesNoCard(feature),
      async play({ run, comes }) {
        engine.fates = [refused];
        await run();
        await mergeWithAnother(cards());
        await run();
        // The card of the first try lies in a group now. The second run must bring its pictures
        // all the same.
        await comes('pictures');
        // Where what it was made from lies.
        expect(made().map((node) => node.position())).not.toContainEqual({ x: 0, y: 0 });
        // If the old card were still inside a group, it would come out here, and the next check
        // would fail because it allows no card.
        for (const group of groupsOnCanvas()) await expandCollapsedCard(group);
        await comes('pictures');
      },
    },
    'another try that fails as well': {
      orders: 2,
      skip: isNoExample,
      async play(trial) {
        const [, ending] = await tryAgain(trial, refused);
        await ending;
        // `comes` asks for exactly one card, so a second failure must not leave a second card
        // beside the first.
        await trial.comes(/没有通过服务商的审核/);
        await undo();
        await trial.comes(/没有通过服务商的审核/);
      },
    },
    'another try, while undo brings back what its card was merged into': {
      orders: 2,
      skip: isNoExample,
      async play(trial) {
        const [answer, ending] = await tryAgain(trial, undefined, async () => {
          await mergeWithAnother(cards());
          for (const group of groupsOnCanvas()) await expandCollapsedCard(group);
        });
        // The two words only name the steps being taken back. Each undo is awaited before the next
        // begins.
        for (const _ of ['expanded', 'merged']) await undo();
        // The new order is still out, so neither the group nor the old card may be on the canvas
        // at this point.
        expect([groupsOnCanvas(), cards()]).toEqual([[], []]);
        answer();
        await ending;
        await trial.comes('pictures');
      },
    },
    'another try, when its source is merged': {
      orders: 2,
      skip: isNoExample,
      async play(trial) {
        // Gives a list with the node, or an empty one if it is gone, so the merge never gets an
        // undefined entry.
        const [answer, ending] = await tryAgain(trial, undefined, () =>
          mergeWithAnother([nodeById(trial.id) ?? []].flat()),
        );
        answer();
        await ending;
        await trial.comes('pictures');
      },
    },
    'another try, and another project': {
      orders: 2,
      skip: isNoExample,
      async play(trial) {
        const written: NodeRecord[] = [];
        // Catches the records that are written into a project which is no longer open. The result
        // is true as soon as any record has been collected.
        registerRecordWriter(async (_, records) => written.push(...records().nodes) > 0);
        const [answer, ending] = await tryAgain(trial);
        // The project changes while the answer is held. The pictures must then reach the project
        // that ordered them as records, two for 图像分层 and one for the others, with no error card
        // among them.
        clearScene();
        openProject('茶室');
        answer();
        await ending;
        await vi.waitFor(() => expect(written.length).toBe(picturesOf(trial.feature)));
        expect(written.filter(({ type }) => type === 'error')).toEqual([]);
      },
    },
    'another try, and a crash before anything of it was saved': {
      orders: 2,
      skip: isNoExample,
      async play(trial) {
        const [answer, ending] = await tryAgain(trial);
        answer();
        await ending;
        await trial.comes('pictures');
        const [order] = [...engine.kept.values()].filter(({ reply }) => reply);
        // The note holds the card under `again`. It is taken out, given an id and the type
        // `error`, and put both into the note and on the canvas, so that the order that was left
        // finds the card it has to replace.
        const { again, ...note } = asRecord(parseJSON(order?.note ?? ''));
        const card = { ...asRecord(again), id: `card of ${trial.feature}`, type: 'error' };
        await startAnew({ ...order, note: JSON.stringify({ ...note, again: card }) }, card);
        await trial.comes('pictures');
      },
    },
    'a full disk': {
      orders: 1,
      async play({ run, comes, feature }) {
        answers['img:write'] = () => ({ ok: false, msg: '磁盘空间不足' });
        const { 'delivery:list': list } = answers;
        // With an empty list nothing that was kept can be delivered, so the failure stays in view
        // until the checks are done.
        answers['delivery:list'] = () => [];
        // Puts the list back even if a check fails halfway, since `answers` is shared with the
        // tests that follow.
        onTestFinished(() => void Object.assign(answers, { 'delivery:list': list }));
        await run();
        await comes(/图片已经生成，但没有送到画布：磁盘空间不足/);
        // The project is listed by the name the test opened it with, and saving everything reports
        // false as long as the picture has no place on the disk.
        expect([unsavedProjects(), await saveAllWork()]).toEqual([[`a full disk ${feature}`], false]);
        Object.assign(answers, { 'delivery:list': list });
        answers['img:write'] = write;
        // The pictures arrive with no further order, so the count stays at one: what was paid for
        // is delivered, not made again.
        await comes('pictures');
        await vi.waitFor(() => expect(unsavedProjects()).toEqual([]));
      },
    },
    'a cancel before the order': {
      orders: 0,
      skip: isUnstoppable,
      async play({ run, comes }) {
        // The cancel waits for a microtask, so the code that announces the work runs to its end
        // first. It still comes before any order, which the count of zero proves.
        onTestFinished(followNodeWork(({ nodeId }) => queueMicrotask(() => cancelNodeWork(nodeId))));
        expect(await run()).toMatchObject({ ending: 'cancelled' });
        await comes('nothing');
      },
    },
    'a cancel while it is made': {
      orders: 1,
      skip: isUnstoppable,
      async play({ id, run, comes }) {
        const answer = held();
        const ending = run();
        await vi.waitFor(() => expect(engine.calls.length).toBe(1));
        cancelNodeWork(id);
        // The run ends as cancelled at once, though the answer is still held. The order had gone
        // out, so its pictures must come once it is answered.
        expect(await ending).toMatchObject({ ending: 'cancelled' });
        answer();
        await comes('pictures');
      },
    },
    'it is deleted before the order': {
      orders: 0,
      async play({ id, run, comes }) {
        const ending = run();
        // No await lies between the start and this line, so the node is gone before the work can
        // send its order.
        deleteNodes(new Set([id]));
        await ending;
        await comes('nothing');
        expect(document.querySelector('.pending-visual')).toBe(null);
      },
    },
    'its photograph is merged while it is made': {
      orders: 1,
      skip: (feature) => feature === '文生图',
      async play({ run, comes }) {
        const answer = held();
        await putAnother();
        const ending = run();
        await vi.waitFor(() => expect(engine.calls.length).toBe(1));
        // Features differ in the photographs they use, and ids that aren't there are left out.
        // 'camera 9' was added above so that there is something to merge with.
        setSelection(['camera 0', 'room', 'camera 9'].flatMap((each) => nodeById(each) ?? []));
        toggleCollapseSelection();
        answer();
        await ending;
        await comes('pictures');
      },
    },
    'it is merged and expanded while it is made, and all is undone': {
      orders: 1,
      // Its card is never merged.
      skip: (feature) => feature === '软装植入',
      async play({ id, run, comes }) {
        const answer = held();
        await putAnother();
        const ending = run();
        await vi.waitFor(() => expect(engine.calls.length).toBe(1));
        setSelection([id, 'camera 9'].flatMap((each) => nodeById(each) ?? []));
        toggleCollapseSelection();
        await toggleCollapseSelection();
        answer();
        await ending;
        // The pictures come last but are expected below the merge and the expansion in the
        // history. The first two undos take those back and leave the pictures, the third removes
        // them, and the first redo brings them back.
        for (const [step, what] of [
          [undo, 'pictures'],
          [undo, 'pictures'],
          [undo, 'nothing'],
          [redo, 'pictures'],
          [redo, 'pictures'],
          [redo, 'pictures'],
        ] as const) {
          await step();
          await comes(what);
        }
      },
    },
    'another tab, and back': {
      orders: 1,
      async play({ run, comes }) {
        const answer = held();
        const ending = run();
        await vi.waitFor(() => expect(engine.calls.length).toBe(1));
        // Tells the page again that the project is ready while the order is still out. The order
        // must not be taken for one left by a crash.
        dispatchEvent(new Event('project-ready'));
        // Uses the real timer, and 100 ms is longer than the 60 ms to which short waits are cut,
        // so whatever the event set off has had time to show.
        await new Promise((resolve) => wait(resolve, 100));
        expect([cards(), engine.kept.size]).toEqual([[], 1]);
        answer();
        await ending;
        await comes('pictures');
      },
    },
    'a crash': {
      orders: 1,
      async play({ run, comes }) {
        await run();
        const [order] = engine.kept.values();
        // Reopens with no nodes at all, so the pictures can come only from the kept order, and
        // without a new one.
        await startAnew(order);
        await comes('pictures');
      },
    },
    'a drive that is away': {
      orders: 0,
      // These work from words, or from what is seen already.
      skip: (feature) => ['文生图', '图像分层', '全景修复'].includes(feature),
      async play({ run }) {
        // Done after the setup, so the photographs were there and only their files are gone. An id
        // that the feature doesn't have changes an empty object and nothing else.
        for (const id of ['camera 0', 'room']) Object.assign(nodeById(id) ?? {}, { vdSrc: AWAY });
        await run();
        expect(made()).toEqual([]);
        expect(toasts().join()).toMatch(/读取失败|没有可用于重绘的图像数据/);
      },
    },
  };

/**
 * One cell for each event and feature that the event doesn't skip. With twelve features, an event
 * that skips by `isNoExample` gives four cells, and one that skips nothing gives twelve.
 */
const CELLS = Object.entries(EVENTS).flatMap(([event, { skip }]) =>
  (Object.keys(FEATURES) as Feature[]).flatMap((feature) => (skip?.(feature) ? [] : [[event, feature] as const])),
);

test.each(CELLS)('%s: %s', async (event, feature) => {
  // What other tests have ordered belongs to other projects.
  openProject(`${event} ${feature}`);
  const begun = await FEATURES[feature]();
  // Emptied in place and only after the feature is built, so orders made during the setup don't
  // count. Moving this above the previous step would add one order to each reroll.
  engine.calls.length = 0;
  engine.kept.clear();
  before = pictures().map((node) => mediaNodeSource(node));
  // An event without an entry would expect -1 orders, which no count can equal, so it fails
  // instead of passing unnoticed.
  const { orders, play } = EVENTS[event] ?? { orders: -1, play: async () => {} };
  const comes: Trial['comes'] = (what) =>
    vi.waitFor(() => {
      const told = cards().map(({ vdError }) => vdError);
      const count = what === 'pictures' ? picturesOf(feature) : 0;
      // Compares pictures and cards together: 图像分层 ends with [2, []], and a failure with [0, [one
      // message]]. It passes as soon as this is true, so a play that expects 'nothing' has to
      // await the step before it first.
      expect([made().length, told]).toEqual([count, what instanceof RegExp ? [expect.stringMatching(what)] : []]);
    });
  await play({ ...begun, feature, comes });
  // Counted after the play has ended, so an order sent again without being asked for shows up here
  // even when the canvas looks right.
  expect(engine.calls.length).toBe(orders);
});
