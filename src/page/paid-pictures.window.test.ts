/*
 * Property tests that run generations against pretended services and a real disk, and check that
 * no delivered picture is lost or comes into the wrong project. The replaced request function
 * answers service calls by drawn fates and notes in delivered and stored what came and where it
 * was written, while a listener to mutations fills seen. Random deeds go to act and to EVENTS,
 * which starts runs without waiting for them. A try has to clear the shared maps first, and to let
 * the work end before it compares them with the canvas and the disk.
 */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { cardWidth, isImageNode } from '../canvas/kinds/image/image-node';
import { followMutations } from '../canvas/stage/after-mutation';
import { historyDepth, redo, undo } from '../canvas/stage/history/history';
import { mediaNodeSource } from '../canvas/stage/media/sources';
import { canvasNodes, nodes } from '../canvas/stage/node-list';
import { cancelNodeWork } from '../canvas/stage/node-work/node-work';
import { projectScope, scopeOf } from '../canvas/stage/project-scope';
import { type Answers, pictureURL } from '../canvas/test-nodes';
import type { CanvasState } from '../contract/canvas-state';
import { clonePlain } from '../contract/plain';
import type { ProjectRecord } from '../contract/projects';
import type { ServiceCall } from '../contract/services';
import { isGeneratorNode } from '../generation/generator/generator-node';
import { rerollGeneratedImage } from '../generation/reroll/reroll';
import { generationResultContext } from '../generation/results/generation-context';
import { runGeneratorNode } from '../generation/runs/run-generator';
import { startGeneration } from '../generation/start-generation';
import { isErrorNode } from '../orders/failed/error-node';
import { retryErrorNode } from '../orders/retrying/retry';
import { openTestEngine, picture } from '../orders/test-engine';
import { undoneResults } from '../orders/undone/undone-results';
import { jobsInWords, workEnded } from '../shell/lasting-work';
import { serialize } from '../storage/canvas/canvas-state';
import { closeCanvas, openOnCanvas } from '../storage/canvas/loading';
import { forgetProjectState } from '../storage/canvas/project-cache';
import { saveCanvasNow } from '../storage/canvas/saving';
import { act, deeds, deedsAmong, openDesigner, rest, tryMany } from '../storage/canvas/test-designer';

const PHOTOGRAPH = pictureURL(6, 4);

const disk = await openDesigner();
const answers: Answers = {};
const engine = openTestEngine(answers);
const undone = new Map<string, string>();
answers['undone:kept'] = (id: string) => undone.get(id) ?? null;
answers['undone:keep'] = ({ projectId, text }: { projectId: string; text: string }) => void undone.set(projectId, text);
startGeneration();
// Every edge that the graph refuses, and every picture that cannot be stored, is logged.
vi.spyOn(console, 'warn').mockImplementation(() => {});
vi.spyOn(console, 'error').mockImplementation(() => {});

/** The pictures that services have delivered, by their addresses, and the projects that they were made for. */
const delivered = new Map<string, string>();
/** The files that each of them was stored in. */
const stored = new Map<string, string[]>();
/** Whatever has been on the canvas of each project. */
const seen = new Map<string, Set<string>>();
const cancelled = new Set<string>();

/** What becomes of each request to a service, and of each picture that is to be stored. */
interface Fate {
  delay: number;
  answer: 'picture' | 'refused' | 'broken';
  isStored: boolean;
}
let fates: readonly Fate[] = [];
let turn = 0;
/**
 * The count goes up before it is used and is not set back between tries, so a list is entered
 * wherever the count stands: with four fates and turn at 5, the next is 6 % 4, the one at index 2.
 * With an empty list the remainder is NaN, nothing is found there, and the picture comes at once
 * and is stored.
 */
const nextFate = (): Fate => {
  turn += 1;
  return fates[turn % fates.length] ?? { delay: 0, answer: 'picture', isStored: true };
};

speakToServices();
followMutations('save', () => {
  const project = projectScope()?.project.id ?? '';
  // Names are only added, so a picture that a later deed takes off still counts as having arrived.
  seen.set(project, new Set([...(seen.get(project) ?? []), ...canvasNodes().map((node) => mediaNodeSource(node))]));
});

/** The main process keeps what services have delivered, through whatever happens to the page; the disk is a real one. */
function speakToServices(): void {
  // Taken before it is replaced: the new request hands on to this one, and would call itself
  // without end if it looked itself up on the window.
  const { request } = window.desktop;
  Object.assign(window.desktop, {
    tell: (name: string, call: unknown) => name === 'request:cancel' && cancelled.add(String(call)),
    async request(name: string, payload: unknown, call = '') {
      const answer = answers[name];
      if (name === 'service:call') return serve(payload as ServiceCall, call);
      if (answer) return { answer: await answer(payload as never) };
      if (name !== 'img:write') return request(name, payload, call);
      const { dataURL } = payload as { dataURL: string };
      // A picture that no service has delivered, such as the photographs, stops at the first
      // condition, so it uses up no fate and is not refused.
      if (delivered.has(dataURL) && !nextFate().isStored) return { answer: { ok: false, msg: '磁盘空间不足' } };
      const reply = (await request(name, payload, call)) as { answer?: { name?: string } };
      stored.set(dataURL, [...(stored.get(dataURL) ?? []), reply.answer?.name ?? '']);
      return reply;
    },
  });
}

async function serve(call: ServiceCall, id: string): Promise<unknown> {
  // Drawn before the wait, so fates go by the order of asking, while answers come in the order of
  // their delays.
  const { delay, answer } = nextFate();
  await new Promise((resolve) => setTimeout(resolve, delay));
  // Nothing waits between this check and the entry in engine.kept, so a call is either cancelled
  // or delivered. A cancel that comes later finds the picture already kept.
  if (cancelled.has(id)) return { failure: 'cancelled' };
  if (answer === 'broken') return { answer: { ok: false, msg: '连接中断', failure: 'broken' } };
  if (answer === 'refused') return { answer: { ok: false, msg: '内容安全', failure: 'settings' } };
  const { reply } = picture(delivered.size);
  const { delivery = '' } = call;
  const { note = '{}' } = engine.kept.get(delivery) ?? {};
  // Kept before it is answered, since the page may have turned to another project by then. The
  // note is put back beside the reply, because it names the project that the picture belongs to.
  engine.kept.set(delivery, { note, reply });
  delivered.set(reply.pictures[0]?.address ?? '', JSON.parse(note).projectId);
  return { answer: { ok: true, reply } };
}

const params = { engineId: 'custom', model: 'flux-pro', batch: 2 };
const photograph = (id: string, y: number) => ({
  id,
  type: 'image',
  src: PHOTOGRAPH,
  x: 0,
  y,
  w: 612,
  h: 408,
  ow: 6,
  oh: 4,
});

/** Generators with what they are to work from: two photographs, and a few words. */
const start: CanvasState = {
  version: 3,
  rooms: {},
  materials: {},
  stage: { x: 20, y: 20, scale: 0.1 },
  edges: ['a', 'b'].map((id) => ({ id: `${id}g`, from: id, to: 'g', port: 'structure', role: 'flow' })),
  nodes: [
    photograph('a', 0),
    photograph('b', 900),
    { id: 'g', type: 'generator', x: 800, y: 0, params },
    { id: 't', type: 'generator', x: 800, y: 900, textOnly: true, prompt: '海边的木屋', params },
  ],
};

/** What is brought later on keeps nobody in its project. */
const allBrought = () => vi.waitFor(() => expect(jobsInWords()).toBe(''), { interval: 1 });

/** Two projects, of which one is open. */
interface Work {
  open: ProjectRecord;
  other: ProjectRecord;
}

/**
 * The number that comes with a deed chooses among whatever is there: 5 among two generators takes
 * the second, as 5 % 2 is 1. With none on the canvas the remainder is NaN, no node is found, and
 * nothing happens. Runs are not awaited, so that the next deeds fall into them.
 */
const EVENTS: Record<string, (work: Work, by: number) => unknown> = {
  generate(_, by) {
    const generators = canvasNodes().filter(isGeneratorNode);
    const node = generators[by % generators.length];
    if (node) void runGeneratorNode(node);
  },
  'cancel the run': (_, by) => cancelNodeWork(by % 2 ? 'g' : 't'),
  retry: () => {
    const card = canvasNodes().find(isErrorNode);
    if (card) void retryErrorNode(card);
  },
  'make anew'(_, by) {
    const results = canvasNodes().filter((node) => generationResultContext(node));
    const result = results[by % results.length];
    if (result) void rerollGeneratedImage(result);
  },
  /** The user is kept from it while a run goes on, and still it can happen. */
  async 'another project'(work, by) {
    // Exchanged first, so that work.open is the project being entered below. With 1 the canvas is
    // closed and the state of that project forgotten, with 2 it is only forgotten, with 3 only
    // closed, and with 6 neither.
    [work.open, work.other] = [work.other, work.open];
    if (by % 2) closeCanvas();
    if (by % 3) forgetProjectState(work.open);
    await openOnCanvas(work.open);
  },
};

/**
 * Repeated constants weigh the draw: three answers in five bring a picture, and two writes in
 * three succeed. Delays of 0 to 40 ms let runs overlap and end out of order.
 */
const fate = fc.record(
  {
    delay: fc.nat(40),
    answer: fc.constantFrom('picture', 'picture', 'picture', 'refused', 'broken'),
    isStored: fc.constantFrom(true, true, false),
  },
  { noNullPrototype: true },
);

test('whatever happens during runs, each picture that a service delivers comes into the project that it was made for', async () => {
  // Five of the nine names are generate, since cancelling, retrying and making anew come to
  // nothing without a run before them.
  const events = deeds(...Object.keys(EVENTS), 'generate', 'generate', 'generate', 'generate');
  await tryMany(fc.tuple(events, fc.array(fate, { minLength: 1, maxLength: 20 })), async ([chosen, drawn]) => {
    const work: Work = { open: await disk.project('别墅', start), other: await disk.project('公寓', start) };
    const projects = Object.values(work);
    for (const known of [delivered, stored, seen, engine.kept]) known.clear();
    fates = drawn;
    await openOnCanvas(work.open);
    for (const deed of chosen) {
      await act(deed, work.open);
      await EVENTS[deed.do]?.(work, deed.by);
    }
    // From here on no fate refuses a request or a write, so a picture that is still missing
    // afterwards was lost by the page.
    fates = [];
    for (const project of projects) await workEnded(scopeOf(project));
    await allBrought();
    // What could not be stored is brought when the project is opened the next time.
    for (const project of [...projects, ...projects]) {
      // Both projects are gone through twice: the second opening shows that what the first one
      // brought and saved loads again, with no id on the canvas twice.
      await openOnCanvas(project);
      await rest(project);
      await allBrought();
      await saveCanvasNow();
      expect(await disk.read(project)).toEqual(clonePlain(serialize()));
      expect(new Set(nodes.map(({ id }) => id)).size).toBe(nodes.length);
    }
    for (const [address, projectId] of delivered) {
      const project = projects.find(({ id }) => id === projectId);
      const names = stored.get(address) ?? [];
      const onDisk = project ? JSON.stringify(await disk.read(project)) : '';
      // Having been on the canvas is enough, because a later deed may have taken the picture off
      // again.
      expect(names.some((name) => seen.get(projectId)?.has(name) || onDisk.includes(name))).toBe(true);
      const elsewhere = [...seen].filter(([id]) => id !== projectId).flatMap(([, all]) => [...all]);
      expect(elsewhere.filter((name) => names.includes(name))).toEqual([]);
    }
    expect([...engine.kept.keys()]).toEqual([]);
  });
});

const result = (id: string, x: number) => ({
  ...photograph(id, 0),
  x,
  source: 'g',
  generationContext: { version: 1, generatorId: 'g', generationRunId: 'run', sourceNodeId: 'a', ...params },
});

/**
 * Only the first three nodes of start are kept, which leaves out the generator that works from
 * words. The other one gets two finished results, so there is something to merge and to make anew
 * from the first deed on.
 */
const merging: CanvasState = {
  ...start,
  edges: [
    ...start.edges,
    ...['r', 's'].map((id) => ({ id: `g${id}`, from: 'g', to: id, port: 'source', role: 'result' })),
  ],
  nodes: [...start.nodes.slice(0, 3), result('r', 1600), result('s', 2400)],
};

/** Whatever is on the canvas, merged or not; how it lies over one another changes with each click. */
const records = () =>
  JSON.parse(
    JSON.stringify({ ...serialize(), stage: null }, (field, value) => (field === 'stack' ? undefined : value)),
  );

/** Nothing is deleted: each picture is on the canvas, or an undo has taken it off. */
function expectAllThere(when: string): void {
  // File names are looked for in the text of both, so a picture is found however deep a merged
  // card holds it.
  const there = JSON.stringify([records(), undoneResults()]);
  const lost = [...stored.values()].filter((names) => !names.some((name) => there.includes(name)));
  expect({ when, lost }).toEqual({ when, lost: [] });
}

/** An undo that has been asked for may still be reading its picture. */
function expectOwnShapes(): void {
  const pictures = canvasNodes().filter(isImageNode);
  const own = pictures.map(({ vdOw, vdOh }) => cardWidth(vdOw, vdOh));
  expect(pictures.map((node) => node.width())).toEqual(own);
}

test('merged, expanded, copied and undone while pictures are made, none is lost, and all steps lead back', async () => {
  const names = ['generate', 'make anew', 'make anew', 'select some', 'select all', 'merge', 'merge', 'merge'];
  const deeds = deedsAmong([...names, 'duplicate', 'undo', 'undo', 'undo', 'redo', 'redo'], 12);
  await tryMany(deeds, async (chosen) => {
    const work: Work = { open: await disk.project('别墅', merging), other: await disk.project('公寓', start) };
    for (const known of [delivered, stored, seen, engine.kept]) known.clear();
    // Nothing fails here, but a picture that takes 20 ms can be overtaken by the one asked for
    // next, which takes 5.
    fates = [0, 20, 5, 40].map((delay) => ({ delay, answer: 'picture', isStored: true }));
    await openOnCanvas(work.open);
    for (const deed of chosen) {
      await act(deed, work.open);
      await EVENTS[deed.do]?.(work, deed.by);
    }
    await workEnded(scopeOf(work.open));
    await rest(work.open);
    // What was asked for runs before these do.
    await undo();
    await redo();
    await vi.waitFor(expectOwnShapes);
    const end = records();
    // Fixed before going back, as the deeds can have ended with an undo. Then there is more to
    // redo than leads to this end, and going further than depth steps would pass it.
    const depth = historyDepth().undo;
    expectAllThere('at the end');
    for (let step = 0; step < depth; step += 1) await undo();
    expectAllThere('undone');
    for (let step = 0; step < depth; step += 1) await redo();
    expectAllThere('redone');
    expect(records()).toEqual(end);
  });
});
