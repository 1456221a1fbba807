import type { CanvasState } from '../../../contract/canvas-state';
import { clonePlain } from '../../../contract/plain';
import { afterMutation } from '../after-mutation';
import { MAX_UNDO } from '../constants';
import { resetCanvasInputState } from '../input/input';
import { type ProjectScope, projectScope } from '../project-scope';
import { say } from '../say';

/** One change that can be taken back and put back. It finds its nodes by id when it runs. */
export interface HistoryCommand {
  undo(): unknown;
  redo(): unknown;
  /** What the user is told once it has been undone, where that is more than that. */
  undone?: string | undefined;
  /** Lets go of what the command keeps alive; called once, when it will not be used again. */
  dispose?(): void;
}

interface CommandEntry {
  kind: 'command';
  command: HistoryCommand;
  /** When the change began; both stacks are in this order. */
  moment: number;
}

/** The whole canvas, for the few changes that replace many nodes at once. */
interface SnapshotEntry {
  kind: 'snapshot';
  state: CanvasState;
  moment: number;
}

type HistoryEntry = CommandEntry | SnapshotEntry;

interface Snapshots {
  serialize(): CanvasState;
  /**
   * Answers the canvas that has given way to the state, with all that was done while the restore had to wait. Null when
   * the canvas stays as it is, which the user has been told.
   */
  restoreState(state: CanvasState): Promise<CanvasState | null>;
}

const WAYS = {
  undo: { from: 'undo', to: 'redo', done: '已撤销', nothing: '没有可撤销的操作' },
  redo: { from: 'redo', to: 'undo', done: '已重做', nothing: '没有可重做的操作' },
} as const;

type Way = keyof typeof WAYS;
type Stacks = ReturnType<typeof emptyStacks>;

/** The entries of each project, the newest last. They outlast its absence from the canvas: commands find their nodes by id. */
const histories = new Map<ProjectScope | null, Stacks>();

let snapshots: Snapshots | null = null;

/** Whoever writes and rebuilds the whole canvas registers here. */
export function registerSnapshots(through: Snapshots): void {
  snapshots = through;
}

/** Keeps the canvas as it is now, just before a change that is undone as a whole; or a copy of it, just after the change. */
export function pushUndo(state = clonePlain(registered().serialize())): void {
  push({ kind: 'snapshot', state, moment: historyMoment() });
}

/**
 * Takes note of a change that has just been made. One that took its time hands over the moment from which it was seen:
 * whatever the user has done since then, perhaps to what the change had already made, is undone before it. What the user
 * has undone after it was `begun` can still be redone.
 */
export function pushUndoCommand(command: HistoryCommand, moment = historyMoment(), begun = moment): void {
  push({ kind: 'command', command, moment }, begun);
}

/** Whether this is the last thing that was done, with nothing to redo: what follows can still become part of it. */
export function isNewestChange(command: HistoryCommand): boolean {
  const { undo, redo } = openHistory();
  const newest = undo.at(-1);
  return !redo.length && newest?.kind === 'command' && newest.command === command;
}

/** Forgets a change that has come to nothing. */
export function dropUndoCommand(command: HistoryCommand): void {
  const { undo } = openHistory();
  const place = undo.findLastIndex((entry) => entry.kind === 'command' && entry.command === command);
  if (place >= 0) for (const entry of undo.splice(place, 1)) dispose(entry);
}

/** This moment among the changes of the open project. */
export function historyMoment(): number {
  const history = openHistory();
  history.moments += 1;
  return history.moments;
}

/** Takes the newest change back. Asked for again while an earlier one still runs, it waits its turn. */
export function undo(): Promise<void> {
  return inTurn('undo');
}

export function redo(): Promise<void> {
  return inTurn('redo');
}

/** How many changes can be taken back, and how many put back. */
export function historyDepth(): { undo: number; redo: number } {
  const { undo, redo } = openHistory();
  return { undo: undo.length, redo: redo.length };
}

function clearRedoHistory(): void {
  for (const entry of openHistory().redo.splice(0)) dispose(entry);
}

/**
 * Forgets a project's steps, with what an undo or redo still under way would add: all of them, or those from before a
 * moment.
 */
export function emptyHistory(scope = projectScope(), before = Number.POSITIVE_INFINITY): void {
  const history = histories.get(scope);
  if (!history) return;
  const isStaying = ({ moment }: HistoryEntry) => moment >= before;
  const { undo, redo } = history;
  histories.set(scope, { ...history, undo: undo.filter(isStaying), redo: redo.filter(isStaying) });
  for (const entry of [...undo, ...redo]) if (!isStaying(entry)) dispose(entry);
}

/** Forgets the steps of whatever project lies in this folder. */
export function forgetHistoryOf(projectPath: string): void {
  for (const scope of histories.keys()) if (scope?.project.path === projectPath) emptyHistory(scope);
}

function openHistory(): Stacks {
  const scope = projectScope();
  const history = histories.get(scope) ?? emptyStacks();
  histories.set(scope, history);
  return history;
}

function emptyStacks() {
  return {
    undo: [] as HistoryEntry[],
    redo: [] as HistoryEntry[],
    /** Changes that leave nothing to redo. */
    pushes: 0,
    moments: 0,
    /** The moment at which the user has last taken something back. */
    lastUndo: 0,
    /** Ends when every undo and redo that was asked for has run. A project whose drive hangs holds up no other one. */
    lastStep: Promise.resolve() as Promise<unknown>,
  };
}

function push(entry: HistoryEntry, begun = entry.moment): void {
  const history = openHistory();
  const { undo, redo, lastUndo } = history;
  // Undone, a snapshot takes everything with it that has come after it: nothing is put below one.
  const below = undo.findLastIndex(({ kind, moment }) => kind === 'snapshot' || moment < entry.moment);
  undo.splice(below + 1, 0, entry);
  trim(undo);
  // Redone, a snapshot would take the change away.
  if (begun < lastUndo && !redo.some(({ kind }) => kind === 'snapshot')) return;
  history.pushes += 1;
  clearRedoHistory();
}

function add(stack: HistoryEntry[], entry: HistoryEntry): void {
  stack.push(entry);
  trim(stack);
}

function trim(stack: HistoryEntry[]): void {
  if (stack.length > MAX_UNDO) for (const oldest of stack.splice(0, 1)) dispose(oldest);
}

function inTurn(way: Way): Promise<void> {
  const asked = openHistory();
  const step = asked.lastStep.then(async () => {
    // Its nodes may still be coming.
    await projectScope()?.loaded;
    if (asked === openHistory()) await take(way);
  });
  asked.lastStep = step.catch(() => undefined);
  return step;
}

async function take(way: Way): Promise<void> {
  // A drag in progress ends first, as a step of its own: it is what the user takes back then.
  resetCanvasInputState();
  const own = openHistory();
  const entry = own[WAYS[way].from].at(-1);
  if (!entry) {
    say(WAYS[way].nothing);
    return;
  }
  if (way === 'undo') own.lastUndo = historyMoment();
  await (entry.kind === 'snapshot' ? takeSnapshot(way, own, entry) : takeCommand(way, own, entry));
}

async function takeSnapshot(way: Way, own: Stacks, entry: SnapshotEntry): Promise<void> {
  const { from, to, done } = WAYS[way];
  // When this fails, the canvas is as it was, and so is the history: it may be the only way back to much work.
  const state = await registered().restoreState(entry.state);
  if (!state || own !== openHistory()) return;
  // What was done while the restore had to wait has given way with the canvas, and comes back with it.
  const place = own[from].indexOf(entry);
  if (place >= 0) for (const given of own[from].splice(place)) dispose(given);
  add(own[to], { ...entry, state });
  say(done);
}

async function takeCommand(way: Way, own: Stacks, entry: CommandEntry): Promise<void> {
  const { from, to, done } = WAYS[way];
  own[from].pop();
  const { pushes } = own;
  try {
    await entry.command[way]();
  } catch (failure) {
    dispose(entry);
    throw failure;
  }
  // Another project has been opened meanwhile, or a new change has made this one impossible to redo.
  if (own !== openHistory() || (way === 'undo' && own.pushes !== pushes)) dispose(entry);
  else add(own[to], entry);
  if (own !== openHistory()) return;
  afterMutation();
  say((way === 'undo' && entry.command.undone) || done);
}

function registered(): Snapshots {
  if (!snapshots) throw new Error('Nobody has registered how the whole canvas is written and rebuilt');
  return snapshots;
}

function dispose(entry: HistoryEntry): void {
  if (entry.kind === 'snapshot') return;
  try {
    entry.command.dispose?.();
  } catch (failure) {
    console.error('[canvas] a forgotten undo step could not let go of what it held', failure);
  }
}
