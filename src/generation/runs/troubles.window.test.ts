/*
 * Runs every way of ordering a picture against every kind of trouble and checks two things: what
 * lies on the canvas in the end, and how many orders reached the engine. Each case puts its node
 * on a fresh project, then a trouble sets the engine's fates or the host's answers, starts the run
 * and waits for the outcome. The order count matters as much as the picture, since it shows
 * whether a failure led to a second order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newGraphStore } from '../../canvas/graph/open-graph';
import { afterMutation } from '../../canvas/stage/after-mutation';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import { cancelNodeWork } from '../../canvas/stage/node-work/node-work';
import { requireProject } from '../../canvas/stage/project-scope';
import { openFreshProject, openProject, openTestNodes, toasts } from '../../canvas/test-nodes';
import { asRecord, parseJSON } from '../../contract/plain';
import { isErrorNode } from '../../orders/failed/error-node';
import { openTestEngine, picture, refusal } from '../../orders/test-engine';
import { saveAllWork, unsavedProjects } from '../../shell/lasting-work';
import { runGenerate } from '../drawer/runs/run-generate';
import { buildGeneratorGroup } from '../generator/generator-node';
import { wholeRecipe } from '../recipes/recipe';
import { startGeneration } from '../start-generation';
import { putGenerator, putPhotograph } from '../test-photographs';
import { runGeneratorNode } from './run-generator';

const answers = openTestNodes();
/**
 * The engine is opened on the same table of answers that the tests later change, and both exist
 * before generation is started.
 */
const engine = openTestEngine(answers);
startGeneration();

const write = ({ dataURL }: { dataURL: string }) => ({ ok: true, name: dataURL, w: 30, h: 20 });
/**
 * Taken before the spies are set. The mocks call these real timers; calling through window there
 * would make them call themselves without end.
 */
const { setTimeout: wait, setInterval: repeat } = window;

beforeEach(() => {
  openFreshProject();
  newGraphStore();
  answers['img:write'] = write;
  // Nobody waits long for a service that is busy, or for room on a disk.
  const soon = (ms = 0) => Math.min(ms, 60);
  // Delays are cut, not removed: 5000 ms becomes 60, while 20 ms stays 20.
  vi.spyOn(window, 'setTimeout').mockImplementation(((run: () => void, ms?: number) => wait(run, soon(ms))) as never);
  vi.spyOn(window, 'setInterval').mockImplementation(((run: () => void, ms?: number) =>
    repeat(run, soon(ms))) as never);
});
afterEach(() => vi.restoreAllMocks());

/**
 * Returns a function, so that the node is put on the canvas inside the test, after the fresh
 * project is open, and not while the table is built.
 */
const generator = (params: object) => async () => {
  const node = await putGenerator(1, params);
  return { id: node.vdId, run: () => runGeneratorNode(node) };
};

/** Each way by which a picture is ordered: the node that is at work, and how it is begun. */
const MODES = {
  空间渲染: generator({}),
  平面表现: generator({ designMode: 'plan' }),
  概念效果图: generator({ designMode: 'concept' }),
  视觉平面: generator({ designMode: 'visual' }),
  // Builds its node without any photograph, which is why a source that cannot be read does not
  // stop this mode.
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
};

type Mode = keyof typeof MODES;
type Begun = Awaited<ReturnType<(typeof MODES)[Mode]>>;

/**
 * Source photographs are images too; their ids begin with "camera", which keeps them out of the
 * count.
 */
const made = () =>
  canvasNodes().filter(({ vdId, vdType }) => /image|variant/.test(vdType) && !vdId.startsWith('camera'));
const cards = () => canvasNodes().filter(isErrorNode);

/** What lies on the canvas in the end: a picture, or what its card says. */
async function comes(what: 'picture' | RegExp): Promise<void> {
  // Pictures and cards are compared together, so a picture beside a leftover error card fails, as
  // does a card beside a picture. It is retried because results may come after the run has ended.
  await vi.waitFor(() => {
    const told = cards().map(({ vdError }) => vdError);
    expect([made().length, told]).toEqual(what === 'picture' ? [1, []] : [0, [expect.stringMatching(what)]]);
  });
}

const BILLED = /可能已计费/;

/** What goes wrong, how many orders go out, and what comes of them. */
const TROUBLES: Record<string, { orders: number; go(begun: Begun, mode: Mode): Promise<void> }> = {
  'a 500 that comes late': {
    orders: 1,
    async go({ run }) {
      engine.fates = [async () => refusal(500, 'upstream failed')];
      await run();
      await comes(BILLED);
    },
  },
  'too many requests, for a while': {
    orders: 5,
    async go({ run }) {
      // Four refusals use up four orders and the fifth brings the picture, hence five in all.
      engine.fates = Array.from({ length: 4 }, () => async () => refusal(429, 'slow down'));
      await run();
      await comes('picture');
    },
  },
  'a connection that breaks': {
    orders: 1,
    async go({ run }) {
      engine.fates = [async () => ({ ok: false, msg: '连接中断', failure: 'broken' })];
      await run();
      await comes(BILLED);
    },
  },
  'a full disk': {
    orders: 1,
    // The picture is made but cannot be written. While it waits, the project counts as unsaved and
    // saving all work gives false. Once both answers are put back it must arrive without a new
    // order, as the count stays at 1.
    async go({ run }) {
      answers['img:write'] = () => ({ ok: false, msg: '磁盘空间不足' });
      const { 'delivery:list': list } = answers;
      answers['delivery:list'] = () => [];
      await run();
      await comes(/图片已经生成，但没有送到画布：磁盘空间不足/);
      expect([unsavedProjects(), await saveAllWork()]).toEqual([['别墅'], false]);
      answers['delivery:list'] = list as never;
      answers['img:write'] = write;
      await comes('picture');
      await vi.waitFor(() => expect(unsavedProjects()).toEqual([]));
    },
  },
  'a cancel while it is made': {
    orders: 1,
    async go({ id, run }) {
      let answer = () => {};
      // The engine's answer is held back until the test calls for it. The wait for one call makes
      // sure that the order is out before it is cancelled; the picture still has to come although
      // the run ended as cancelled.
      engine.fates = [() => new Promise((resolve) => (answer = () => resolve(picture(1))))];
      const ending = run();
      await vi.waitFor(() => expect(engine.calls.length).toBe(1));
      cancelNodeWork(id);
      expect(await ending).toMatchObject({ ending: 'cancelled' });
      answer();
      await comes('picture');
    },
  },
  'a crash': {
    orders: 1,
    async go({ run }) {
      await run();
      // The kept order is read before the project is changed and the store cleared. It is then put
      // back under another key, with its note pointing to the reopened project, and the event sets
      // off the recovery. The total stays at one order, so the picture has to come from the kept
      // one.
      const [order] = engine.kept.values();
      for (const node of made()) node.destroy();
      openFreshProject();
      openProject('重新打开');
      engine.kept.clear();
      const note = {
        ...asRecord(parseJSON(order?.note ?? '')),
        projectId: '重新打开',
        folder: requireProject()?.project.path,
      };
      engine.kept.set('later', { ...order, note: JSON.stringify(note) });
      dispatchEvent(new Event('project-ready'));
      await comes('picture');
    },
  },
  'a drive that is away': {
    orders: 0,
    async go({ run }, mode) {
      const photograph = nodeById('camera 0');
      // The canvas still shows its small copy.
      if (photograph) Object.assign(photograph, { vdSrc: 'content-away.jpg' });
      await run();
      // No order goes out for a source that cannot be read: the other modes leave no picture and
      // tell the user in a toast.
      if (mode === '文生图') return comes('picture');
      expect(made()).toEqual([]);
      expect(toasts().join()).toMatch(/读取失败，请检查/);
    },
  },
};

/**
 * Seven troubles times six modes give 42 cases.
 */
const CASES = Object.keys(TROUBLES).flatMap((trouble) =>
  (Object.keys(MODES) as Mode[]).map((mode) => [trouble, mode] as const),
);

test.each(CASES)('%s: %s', async (trouble, mode) => {
  const begun = await MODES[mode]();
  // The fallback only satisfies the types; -1 can never equal a number of calls, so an unknown
  // trouble would fail.
  const { orders, go } = TROUBLES[trouble] ?? { orders: -1, go: async () => {} };
  await go(begun, mode);
  expect(engine.calls.length).toBe(trouble === 'a drive that is away' && mode === '文生图' ? 1 : orders);
});
