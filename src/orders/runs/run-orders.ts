import { select, setSelection } from '../../canvas/editing/selection/selection';
import { isUntouchedSince, selectionMoment } from '../../canvas/editing/selection/untouched';
import { afterMutation, saveSoon } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { beginNodeWork, type OngoingWork } from '../../canvas/stage/node-work/node-work';
import { type Counted, outcomeOf, refuse, type WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { projectScope } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { randomBase36 } from '../../contract/ids';
import { lastingJobs } from '../../shell/lasting-work';
import type { ErrorNode } from '../failed/error-node';
import { explainShortly } from '../failed/explanation';
import { noteAhead } from '../orders';
import { startPendingVisual } from '../pending/pending-visuals';
import { askAgain, withCopies } from '../retrying/asked-again';
import { beginRunStep, commitRunStep } from '../undone/run-step';
import { type Kept, type Making, makePicture, type PictureTask } from './make-picture';
import { newTally, stillToCome, type Tally } from './tally';

/** Pictures that a feature has made for the user, who pays for them. */
export interface PaidRun {
  /** It works meanwhile: it tells how it goes, and its button cancels. Without one, `signal` does. */
  node?: CanvasNode;
  signal?: AbortSignal;
  /** What the node says first, and whoever else wants to work for it is told. */
  job: OngoingWork['job'];
  /** What it does, as it stands before "任务" for whoever wants to leave; a generation unless told otherwise. */
  kind?: string;
  /** How its undo step is called in the log. */
  step: string;
  /** How many pictures it is to bring, as its button has said. */
  count: number;
  /** Those of them that there are already, or that are on their way. */
  present?: Pick<Counted, 'made' | 'waiting'>;
  /**
   * In the order in which they are made. Their places are kept from the first step on, or from when they have been found out;
   * a text says why nothing can be made.
   */
  tasks: readonly PictureTask[] | ReadTasks;
  /** Of the cards that tasks make good, those that leave the canvas before the tasks have been read. */
  again?: readonly ErrorNode[];
  /** Requests under way at the same time; one, unless told otherwise. */
  atOnce?: number;
  /** What has not been begun is given up when one has failed, or only when one waits to be stored. */
  endsWith?: 'failure' | 'waiting';
  /** It keeps its places already, and begins when this has ended. */
  after?: Promise<unknown>;
  /** What is selected at its end, unless the user has selected something since it began. */
  selects?: 'first' | 'last' | 'all';
  words: RunWords;
}

/** For the cards that a run makes good, by their ids. */
type Tries = ReturnType<typeof askAgain>;

type ReadTasks = (work: OngoingWork) => Promise<readonly PictureTask[] | string>;

/** What a run says of itself. */
interface RunWords {
  /** While it goes on, for so many seconds now. */
  going?(tally: Tally, seconds: number): string;
  /** At its end, or when it is cancelled: kinds that keep last words keep these. */
  ended(tally: Tally, isCancelled: boolean): string;
  /** To the user, when something has come; how it has ended, unless told otherwise. */
  made?(tally: Tally): string;
  /** Before the reason why a picture has failed; `unread` where what it is made from could not be read, if that differs. */
  failed: string;
  unread?: string;
  /** Hears all of that. */
  tell?(words: string): void;
}

/**
 * Has pictures made, and brings each into the project in which that was begun, wherever it is by then. What is paid for, waited
 * for, kept, undone, told and tried again is decided here, for all who have pictures made.
 */
export async function runOrders(run: PaidRun): Promise<WorkOutcome> {
  const { node, tasks, count, present } = run;
  const work = node ? beginNodeWork(node, run.job) : workOfNobody(run);
  if ('ending' in work) return work;
  const again = typeof tasks === 'function' ? run.again : tasks.flatMap((task) => task.again ?? []);
  const tries = askAgain(work.scope, withCopies(again ?? []));
  if (node) {
    // A crash leaves no word of the run before.
    keepWords(node, '');
    saveSoon();
  }
  const tally = newTally(count, present);
  const left = () => (work.signal.aborted ? 0 : stillToCome(tally));
  try {
    const ending = carryOut(run, work, tally, tries).finally(() => endAll(tries));
    return await lastingJobs(work.scope, left, ending, run.kind);
  } finally {
    work.end();
  }
}

/** Nothing comes any more in the places of cards whose tasks have not had their turn. */
async function endAll(tries: Tries): Promise<void> {
  for (const each of tries.values()) await each.end();
}

async function carryOut(run: PaidRun, work: OngoingWork, tally: Tally, tries: Tries): Promise<WorkOutcome> {
  const { words, step, after } = run;
  const [capture, pressed] = [beginRunStep(), selectionMoment()];
  const present = tally.made.length;
  const id = `run-${Date.now().toString(36)}-${randomBase36(5)}`;
  // The node is free at once, also while a picture that had come before is still being stored.
  const leave = () => {
    const status = words.ended(tally, true);
    work.end(status);
    say(status);
  };
  work.signal.addEventListener('abort', leave);
  const tasks = typeof run.tasks === 'function' ? await readTasks(run.tasks, work, words.failed) : run.tasks;
  if (typeof tasks === 'string') {
    work.end(tasks);
    return refuse(tasks);
  }
  // One that is cancelled while it reads has said its last words.
  if (!work.signal.aborted) tally.total = present + tally.waiting.length + tasks.length;
  const kept = work.signal.aborted ? [] : keepPlaces(run, work, tasks, tries);
  const started = performance.now();
  const tell = () => {
    if (!words.going || work.signal.aborted) return;
    const now = words.going(tally, (performance.now() - started) / 1000);
    work.say(now);
    words.tell?.(now);
  };
  tell();
  if (after) await after;
  await makeAll(run, kept, { work, tally, capture, run: id, words }, tell);
  const isCancelled = work.signal.aborted;
  const status = words.ended(tally, isCancelled);
  let undone = '';
  // The node can have said something else since.
  commitRunStep(capture, step, [...tries.values()], (isUndone) => {
    undone = keepWords(work.node(), isUndone ? '' : undone);
  });
  work.end(status);
  words.tell?.(status);
  const come = tally.made.slice(present);
  const message = (come.length > 0 && words.made?.(tally)) || status;
  if (!work.scope.isOpen()) {
    if (come.length) say(`「${work.scope.project.name}」${message}`);
  } else if (come.length) {
    afterMutation(message);
    if (isUntouchedSince(pressed)) selectResults(come, run.selects);
  } else if (tally.dropped && !isCancelled) {
    // The node that would show it can have gone, too.
    say(status, true);
  }
  return outcomeOf(tally, message, isCancelled);
}

function keepWords(node: CanvasNode | undefined, words: string): string {
  return (node && nodeKind(node.vdType)?.work?.keepWords?.(node, words)) ?? '';
}

async function readTasks(read: ReadTasks, work: OngoingWork, failed: string): ReturnType<ReadTasks> {
  try {
    return await read(work);
  } catch (failure) {
    return work.signal.aborted ? [] : `${failed}：${explainShortly(failure)}`;
  }
}

/** What is done for no node can be cancelled by its signal only. */
function workOfNobody({ job, signal = new AbortController().signal }: PaidRun): OngoingWork | WorkOutcome {
  const scope = projectScope();
  if (!scope) return refuse('请先打开项目');
  const began = performance.now();
  return { scope, nodeId: '', job, began, signal, words: job.busy, node: () => undefined, say() {}, end() {} };
}

/** Shows where the pictures will be, from now until they have come or failed. */
function keepPlaces(
  { node, atOnce = 1, after }: PaidRun,
  { scope, signal }: OngoingWork,
  tasks: readonly PictureTask[],
  tries: Tries,
): Kept[] {
  const named = tasks.flatMap(({ again = [] }) => again);
  const later = withCopies(named).filter(({ vdId }) => !tries.has(vdId));
  for (const [id, each] of askAgain(scope, later)) tries.set(id, each);
  const kept = tasks.map((task, index): Kept => {
    const { size, again = [], from = node, verb, isUnseen, recipe, shot } = task;
    const own = withCopies(again, named).flatMap(({ vdId }) => tries.get(vdId) ?? []);
    // One that was merged, or is asked for already, is nowhere on the canvas: its record says where it would be.
    const { x = 0, y = 0 } = own[0]?.record ?? {};
    const placement = task.at ?? (own.length ? { x, y } : undefined);
    const meta = { scope, verb, isUnseen, recipe, shot, ...size, placement };
    const isNext = !after && index < atOnce;
    const visual = startPendingVisual(from, index, tasks.length, isNext, meta);
    // What is asked for again has been noted with its card.
    if (isNext || own.length) return { task, visual, tries: own, forget() {} };
    const image = { ...task.describe(), ...visual.position() };
    return { task, visual, tries: own, forget: noteAhead(scope, { image, card: size, recipe }) };
  });
  signal.addEventListener('abort', () => {
    for (const { tries: own, visual } of kept) {
      // What has failed once more has taken the place of an earlier card, by which the picture could be asked for.
      if (own.length) visual.stop();
      else visual.cancel();
    }
  });
  return kept;
}

async function makeAll(
  { atOnce = 1, endsWith }: PaidRun,
  kept: readonly Kept[],
  making: Making,
  tell: () => void,
): Promise<void> {
  const { work, tally } = making;
  const waiting = tally.waiting.length;
  const isOver = () =>
    work.signal.aborted || (endsWith && tally.waiting.length > waiting) || (endsWith === 'failure' && tally.failed > 0);
  const queue = kept.values();
  const makeNext = async () => {
    for (const each of queue) {
      tally.active += 1;
      tell();
      await makePicture(each, making);
      tally.active -= 1;
      tell();
      if (isOver()) break;
    }
  };
  const clock = setInterval(tell, 1000);
  try {
    await Promise.all(Array.from({ length: Math.min(kept.length, Math.max(1, atOnce)) }, makeNext));
  } finally {
    clearInterval(clock);
    // Places that nobody has come to.
    for (const { visual } of queue) visual.stop();
    for (const { forget } of kept) forget();
  }
}

function selectResults(ids: readonly string[], which: PaidRun['selects']): void {
  const results = ids.flatMap((id) => nodeById(id) ?? []);
  if (which === 'all') setSelection(results, true);
  const one = which === 'first' ? results[0] : which === 'last' ? results.at(-1) : undefined;
  if (one) select(one);
}
