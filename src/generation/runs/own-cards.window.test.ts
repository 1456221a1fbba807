/*
 * Checks that a picture which failed, was cancelled, or was cut off by a crash is stood for by
 * either its failure card or its result, and not by both at once. The main test crosses where the
 * card lies, which button is pressed and what becomes of the order, then walks through undo and
 * redo; the later tests take single cases such as copies, restarts and changed settings. The test
 * engine takes its answers from the queue in `engine.fates` and keeps orders in `engine.kept`, and
 * both are shared by the helpers. A run must therefore have its fates queued before it is pressed.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { duplicateSelection } from '../../canvas/editing/copies/duplicate';
import { setSelection } from '../../canvas/editing/selection/selection';
import { disconnect, newGraphStore } from '../../canvas/graph/open-graph';
import { resultsOf } from '../../canvas/graph/results';
import { toggleCollapseSelection } from '../../canvas/kinds/groups/collapse';
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { groupsOnCanvas } from '../../canvas/kinds/groups/group-node';
import { historyDepth, redo, undo } from '../../canvas/stage/history/history';
import { presentNodes } from '../../canvas/stage/merged-nodes';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { canvasNodes } from '../../canvas/stage/node-list';
import { cancelNodeWork, followNodeWork } from '../../canvas/stage/node-work/node-work';
import { openFreshProject, openProject, openTestNodes, putNode, toasts } from '../../canvas/test-nodes';
import type { NodeRecord } from '../../contract/canvas-state';
import { isErrorNode } from '../../orders/failed/error-node';
import { retryErrorNodes } from '../../orders/retrying/retry';
import { openTestEngine, picture, refusal } from '../../orders/test-engine';
import { putBackResult } from '../../orders/undone/put-back';
import { undoneResults } from '../../orders/undone/undone-results';
import { changeParams } from '../controls/edits';
import type { GeneratorNode } from '../generator/generator-node';
import { generationResultContext } from '../results/generation-context';
import { startGeneration } from '../start-generation';
import { putGenerator } from '../test-photographs';
import { runGeneratorNode } from './run-generator';

const answers = openTestNodes();
const engine = openTestEngine(answers);
startGeneration();

/**
 * Shared by both project names of a test: 别墅 7 is reopened by `startAnew` as 重新打开 7, which the
 * restart test relies on when it rewrites its saved list.
 */
let number = 0;
beforeEach(() => {
  number += 1;
  openFreshProject();
  // What a crash has cut off goes on here, and keeps its generator busy.
  openProject(`别墅 ${number}`);
  newGraphStore();
  answers['img:write'] = ({ dataURL }: { dataURL: string }) => ({ ok: true, name: dataURL, w: 30, h: 20 });
});

type Answer = ReturnType<typeof picture>;

const comes = async () => picture(engine.calls.length);
const refused = async () => refusal(400, 'safety system');

/** What stands for the picture of the second photograph, merged or not. */
const standing = () =>
  presentNodes().flatMap((node) => {
    // Failure cards count whichever photograph they are for, while results count for `camera 1`
    // alone. A run that made both of its pictures thus gives one 'picture', and a second card
    // would show as an extra entry.
    if (isErrorNode(node)) return 'card';
    return generationResultContext(node)?.sourceNodeId === 'camera 1' ? 'picture' : [];
  });

/**
 * Takes the pictures into the group along with the card, so that a retried result has to find its
 * place among merged members.
 */
function merge(): void {
  setSelection(canvasNodes().filter((node) => isErrorNode(node) || generationResultContext(node)));
  toggleCollapseSelection();
}

async function expandAll(): Promise<void> {
  for (const group of groupsOnCanvas()) await expandCollapsedCard(group);
}

type Press = (generator: GeneratorNode) => Promise<unknown>;

/**
 * The three presses differ in what they order: this one goes on with what is lacking, `retry` goes
 * by the cards and ignores the generator it is given, and `runAll` orders everything again.
 */
const goOn: Press = (generator) => runGeneratorNode(generator, [], { goesOn: true });
const retry: Press = () => retryErrorNodes(canvasNodes().filter(isErrorNode));
const runAll: Press = (generator) => runGeneratorNode(generator);

/** The order for the picture has gone out when this ends; the function answers it. */
async function send(press: Press, generator: GeneratorNode) {
  // Stays a function that does nothing until the engine takes `held` from the queue, which then
  // puts the real resolver here. The object returned below reads the variable at the time of the
  // call, so it reaches that resolver.
  let answer = (_: Answer) => {};
  const held = () => new Promise<Answer>((resolve) => (answer = resolve));
  // A whole run begins with the first photograph.
  engine.fates = press === runAll ? [comes, held] : [held];
  // Counted before the press. With 2 calls behind it, `retry` waits for call 3, and `runAll` for
  // call 4, since its first photograph is answered by `comes` before the held one goes out.
  const sent = engine.calls.length + engine.fates.length;
  const run = press(generator);
  await vi.waitFor(() => expect(engine.calls.length).toBe(sent));
  return { run, answer: (fate: Answer) => answer(fate) };
}

async function sendAndCancel(press: Press, generator: GeneratorNode) {
  const { run, answer } = await send(press, generator);
  cancelNodeWork('generator');
  await run;
  // While a cancelled order is still unanswered, neither card nor picture stands. The returned
  // function delivers the late answer, which decides between them.
  expect(standing()).toEqual([]);
  return answer;
}

/** What the disk has, as the next start finds it: a project as it was when that was read, and all orders. */
async function startAnew(saved: readonly NodeRecord[]): Promise<void> {
  // Read before the fresh project is opened, so that the orders are those of the moment of the
  // crash.
  const orders = JSON.stringify([...engine.kept]);
  // The set matters: a name listed twice would be given the suffix twice, and cards and orders
  // would no longer agree.
  const cards = [...new Set(`${JSON.stringify(saved)}${orders}`.match(/err\d+\w+/g))];
  // This page still knows the cards and the orders by their names.
  const renamed = (text: string) => cards.reduce((so, id) => so.replaceAll(id, `${id}next`), text);
  const name = `重新打开 ${number}`;
  openFreshProject();
  newGraphStore();
  openProject(name);
  for (const record of JSON.parse(renamed(JSON.stringify(saved)))) await putNode(record);
  engine.kept.clear();
  for (const [id, order] of JSON.parse(renamed(orders))) {
    // The note is JSON inside JSON, so it is parsed by itself. Its project and folder are pointed
    // at the reopened project, under whose name the orders are to be found.
    const note = { ...JSON.parse(order.note), projectId: name, folder: `/projects/${name}` };
    engine.kept.set(`${id}next`, { ...order, note: JSON.stringify(note) });
  }
  // Sent last, when the nodes and the kept orders are both in place for whatever takes up the
  // orders.
  dispatchEvent(new Event('project-ready'));
}

/**
 * Kinds of nodes that have no record to write add nothing to the list.
 */
const savedNow = () => canvasNodes().flatMap((node) => nodeKind(node.vdType)?.write(node) ?? []);

type Fate = (press: Press, generator: GeneratorNode) => Promise<unknown>;

/** What becomes of the order, and what stands on the canvas then. */
const FATES: [happens: string, stands: 'card' | 'picture', play: Fate][] = [
  ['comes', 'picture', (press, generator) => press(generator)],
  [
    'fails again',
    'card',
    (press, generator) => {
      engine.fates = press === runAll ? [comes, refused] : [refused];
      return press(generator);
    },
  ],
  [
    'is cancelled before it is sent',
    'card',
    async (press, generator) => {
      // Cancels as soon as the node's work is reported, in a microtask so that the cancelling does
      // not happen within the report itself. The following is ended after the run, or it would
      // cancel later runs as well.
      const unfollow = followNodeWork(() => queueMicrotask(() => cancelNodeWork('generator')));
      await press(generator);
      unfollow();
    },
  ],
  [
    'is cancelled, and comes',
    'picture',
    async (press, generator) => (await sendAndCancel(press, generator))(picture(20)),
  ],
  [
    'is cancelled, and refused',
    'card',
    async (press, generator) => (await sendAndCancel(press, generator))(await refused()),
  ],
  [
    'is cancelled, made by another run, and refused',
    'picture',
    async (press, generator) => {
      const answer = await sendAndCancel(press, generator);
      await runAll(generator);
      expect(standing()).toEqual(['picture']);
      answer(await refused());
      // The picture of the other run stands already, so the check in the test would pass before
      // the refusal had any effect. Waiting until every kept order has a reply makes sure that it
      // came.
      await vi.waitFor(() => expect([...engine.kept.values()].every(({ reply }) => reply)).toBe(true));
    },
  ],
  [
    'is not sent yet at a crash',
    'card',
    async (press, generator) => {
      // Taken before the press: the project on disk still has the old card, and only the kept
      // order tells of the new attempt.
      const saved = savedNow();
      const { 'delivery:note': note } = answers;
      onTestFinished(() => void Object.assign(answers, { 'delivery:note': note }));
      // The disk has heard of the press, and of nothing after that.
      const noted = new Promise<void>((resolve) => {
        // Lets one note through and then swaps itself for a handler that never settles, before
        // `noted` resolves. Nothing after the first note can reach the disk.
        answers['delivery:note'] = async (order: never) => {
          await note?.(order);
          answers['delivery:note'] = () => new Promise(() => {});
          resolve();
        };
      });
      // Not awaited, as the run hangs on its next note for good.
      void press(generator);
      await noted;
      await startAnew(saved);
    },
  ],
  [
    'is sent at a crash, and comes',
    'picture',
    async (press, generator) => {
      const saved = savedNow();
      const { run, answer } = await send(press, generator);
      answer(picture(20));
      // The run ends with its reply kept, yet the canvas goes back to `saved`, where the picture
      // is not. It has to come from the order.
      await run;
      await startAnew(saved);
    },
  ],
];

const PLACES: [where: string, put: () => unknown][] = [
  ['on the canvas', () => {}],
  ['merged', merge],
  [
    'merged and expanded',
    async () => {
      merge();
      await expandAll();
    },
  ],
];

const PRESSES: [name: string, press: Press][] = [
  ['重试', retry],
  ['继续', goOn],
  ['生成', runAll],
];

/**
 * 3 places × 3 presses × 8 fates make 72 cases. The 8 that would retry a merged card are left out,
 * as `retry` looks for its cards among the nodes on the canvas.
 */
const ALL = PLACES.flatMap(([where, put]) =>
  PRESSES.flatMap(([name, press]) =>
    FATES.map(([happens, stands, play]) => [name, where, happens, { stands, put, press, play }] as const),
  ),
).filter(([, where, , { press }]) => where !== 'merged' || press !== retry);

test.each(ALL)('%s, with the failure card %s: the picture %s', async (_1, _2, _3, { stands, put, press, play }) => {
  // With one order at a time the queue is used in the order of the photographs: the first comes
  // and the second is refused.
  const generator = await putGenerator(2, { concurrency: 1 });
  engine.fates = [comes, refused];
  await runAll(generator);
  const first = historyDepth().undo;
  await put();
  expect(standing()).toEqual(['card']);
  await play(press, generator);
  await vi.waitFor(() => expect(standing()).toEqual([stands]));
  await expandAll();
  expect(standing()).toEqual([stands]);
  for (const step of [undo, undo, undo, undo, redo, redo, redo, redo]) {
    await step();
    // From the first run onwards exactly one thing must stand for the picture. Further back there
    // may be none, but two are wrong at any step. After a crash the old generator has left the
    // stage, so the looser rule holds throughout.
    const isAfterRun = generator.getStage() && historyDepth().undo >= first;
    expect([1, isAfterRun ? 1 : 0]).toContain(standing().length);
  }
  expect(standing()).toEqual([stands]);
  // After a crash, it is another one.
  if (!generator.getStage()) return;
  const bought = engine.calls.length;
  await goOn(generator);
  // Where a card stands, going on orders one picture and replaces it; where the picture stands,
  // nothing more is bought.
  expect([standing(), engine.calls.length - bought]).toEqual([['picture'], stands === 'card' ? 1 : 0]);
});

const cards = () => canvasNodes().filter(isErrorNode);

test('what has failed once more is undone by itself: its earlier card is there again, and the pictures stay', async () => {
  const generator = await putGenerator(3, { concurrency: 1 });
  engine.fates = [comes, comes, refused, refused];
  await runAll(generator);
  const [earlier] = cards();
  await goOn(generator);
  const [later] = cards();
  await undo();
  expect([resultsOf(generator).length, cards().map(({ vdId }) => vdId)]).toEqual([2, [earlier?.vdId]]);
  await redo();
  expect([resultsOf(generator).length, cards().map(({ vdId }) => vdId)]).toEqual([2, [later?.vdId]]);
  // Undoes the second attempt and then the first run, which takes its two pictures along.
  for (const step of [undo, undo]) await step();
  expect([resultsOf(generator).length, cards()]).toEqual([0, []]);
});

test.each([
  ['first', 0],
  ['second', 1],
])(
  'a picture that came at the %s try is put back where it was: its card gives way, until that is undone',
  async (_, failed) => {
    const generator = await putGenerator(2, { concurrency: 1 });
    engine.fates = [comes, refused, ...Array.from({ length: failed }, () => refused)];
    await runAll(generator);
    const places = () => canvasNodes().map((node) => node.position());
    // One try more than fail: with `failed` at 1, the first is refused and the second brings the
    // picture. The same number of undos leads back to the card of the first run.
    for (let tries = 0; tries <= failed; tries += 1) await goOn(generator);
    const before = places();
    for (let tries = 0; tries <= failed; tries += 1) await undo();
    for (const picture of undoneResults()) await putBackResult(picture);
    expect([standing(), places()]).toEqual([['picture'], before]);
    for (const stands of ['card', 'picture', 'card']) {
      await (stands === 'card' ? undo() : redo());
      expect(standing()).toEqual([stands]);
    }
  },
);

test('a card gives way to the picture that had come in its place also after a restart', async () => {
  let list = '';
  answers['undone:kept'] = async () => list || null;
  answers['undone:keep'] = ({ text }: { text: string }) => {
    list = text;
  };
  onTestFinished(() => {
    for (const name of ['undone:kept', 'undone:keep']) delete answers[name];
  });
  const generator = await putGenerator(2, { concurrency: 1 });
  engine.fates = [comes, refused, refused];
  for (const press of [runAll, goOn, goOn]) await press(generator);
  for (const step of [undo, undo]) await step();
  await vi.waitFor(() => expect(list).not.toBe(''));
  // `startAnew` renames cards and project, so the list of undone results must be renamed alike, or
  // it would point to cards that are not there.
  list = list.replaceAll(/err\d+\w+/g, '$&next').replaceAll('别墅', '重新打开');
  // All that was ordered has been saved.
  engine.kept.clear();
  await startAnew(savedNow());
  expect(standing()).toEqual(['card']);
  await vi.waitFor(() => expect(undoneResults().length).toBe(1));
  for (const picture of undoneResults()) await putBackResult(picture);
  for (const stands of ['picture', 'card', 'picture']) {
    expect(standing()).toEqual([stands]);
    await (stands === 'picture' ? undo() : redo());
  }
});

test('a picture that is fetched by its card has come in the place of earlier ones, too', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  engine.fates = [comes, refused, refused];
  for (const press of [runAll, goOn]) await press(generator);
  const { 'img:write': write } = answers;
  answers['img:write'] = () => ({ ok: false, msg: '磁盘空间不足' });
  await goOn(generator);
  expect(standing()).toEqual(['card']);
  Object.assign(answers, { 'img:write': write });
  await retry(generator);
  // Read once, because each undo lowers it. Going all the way back and forth shows whether an
  // earlier card turns up beside the picture.
  const depth = historyDepth().undo;
  for (let step = 0; step < depth; step += 1) await undo();
  for (let step = 0; step < depth; step += 1) await redo();
  expect(standing()).toEqual(['picture']);
});

test.each([
  ['文生图', {}, { vdTextOnly: true, vdPrompt: '海边的木屋' }],
  ['视觉平面', { designMode: 'visual', visualPrompt: '海报' }, {}],
])('%s: 继续 leaves the card of a picture that is on its way', async (_, params, more) => {
  const generator = Object.assign(await putGenerator(1, { ...params, batch: 2 }), more);
  engine.fates = [refused];
  await runAll(generator);
  const answer = await sendAndCancel(retry, generator);
  await goOn(generator);
  // Three calls are the two of the batch and the retry; going on adds none, although no card shows
  // that a picture is pending.
  expect([engine.calls.length, resultsOf(generator).length, cards().length]).toEqual([3, 1, 0]);
  answer(await refused());
  await vi.waitFor(() => expect(cards().length).toBe(1));
  expect(resultsOf(generator).length).toBe(1);
});

test('who has cancelled a picture that another run has made is only told that it may have to be paid', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  engine.fates = [comes, refused];
  await runAll(generator);
  const answer = await sendAndCancel(retry, generator);
  await runAll(generator);
  for (const step of [undo, redo]) await step();
  answer(await refusal(502, 'bad gateway'));
  // The toast is waited for because the canvas does not change: the picture of the other run
  // stays.
  await vi.waitFor(() => expect(toasts().at(-1)).toMatch(/^取消前下单的图片没有送来.*可能已计费/));
  expect(standing()).toEqual(['picture']);
});

test('a copied card is for the same picture, unless its generator was copied, too', async () => {
  const generator = await putGenerator(2, { concurrency: 1 });
  engine.fates = [comes, refused];
  await runAll(generator);
  setSelection([generator, ...cards()]);
  await duplicateSelection();
  const others = cards().slice(1);
  setSelection(cards().slice(0, 1));
  await duplicateSelection();
  await retryErrorNodes(cards().slice(-1));
  // Retrying the lone copy removes it and its original, which are for the same picture. The card
  // copied together with its generator belongs to that copy and stays.
  expect([standing().sort(), cards()]).toEqual([['card', 'picture'], others]);
  await undo();
  expect(standing()).toEqual(['card', 'card', 'card']);
});

const CHANGES: [change: string, make: (generator: GeneratorNode) => unknown][] = [
  ['fewer pictures for each photograph', (generator) => changeParams(generator, { batch: 1 })],
  ['a photograph less', () => disconnect(({ from }) => from === 'camera 1')],
  ['another kind of picture', (generator) => changeParams(generator, { designMode: 'visual' })],
];

test.each(CHANGES)('生成 leaves no cards of earlier runs after %s', async (_, change) => {
  const generator = await putGenerator(2, { batch: 2 });
  // Two photographs with two pictures each: all four are refused and leave four cards, more than
  // the changed run has places for.
  engine.fates = Array.from({ length: 4 }, () => refused);
  await runAll(generator);
  await change(generator);
  await runAll(generator);
  expect(canvasNodes().filter(isErrorNode)).toEqual([]);
});
