import type { GeneratorParams } from '../../generation/recipes/generator-params';
import type { EngineId } from '../../providers/registry/engine-ids';
import type { Unclear } from '../intents/order-for';
import type { Request } from '../intents/read-request';

/** What a plan is for. */
export type PlanKind = 'render' | 'soft' | 'upscale' | 'layout' | 'workflow';

/** A picture as it was when it was planned: a card can show another result since. */
export interface PlannedPicture {
  id: string;
  label: string;
  room: string;
  resultIndex: number;
  src: string;
}

/** What was at hand when something was said: the pictures of the conversation, the selected nodes, and how these were chosen. */
export interface SaidOf {
  pictures: readonly PlannedPicture[];
  selected: readonly string[];
  by: object;
  /** What the conversation had for the same pictures. */
  before?: PlanWork;
}

/** A line of what the user reads before anything is ordered. */
export type Detail = readonly [name: string, value: string];

/** How a plan has ended. */
export interface PlanEnding {
  /** For the card, and for the conversation. */
  words: string;
  message: string;
  hasFailed: boolean;
  /** Something of it can still be done without the user's hand. */
  isUnfinished: boolean;
  /** The nodes that have come, and those at which the user has to do something. */
  madeIds: readonly string[];
  waitingIds: readonly string[];
}

/** What a plan is carried out with. */
export interface PlanRun {
  /** Those that it has put on the canvas. */
  nodeIds: readonly string[];
  /** Aborted when the user stops it. */
  signal: AbortSignal;
  /** How it goes: in all, and with one of its steps. */
  say(words: string): void;
  sayStep(step: PlanStep): void;
}

/** One part of a plan under way. */
export interface PlanStep {
  id: string;
  name: string;
  words: string;
  state: 'awaited' | 'running' | 'done' | 'waiting' | 'failed' | 'skipped';
}

/** What the assistant has understood, and would do. Nothing is ordered before it is carried out. */
export interface Plan {
  id: string;
  kind: PlanKind;
  title: string;
  pictures: readonly PlannedPicture[];
  /** It is wanted beside what was ordered before, and takes the place of none. */
  isAdded?: boolean;
  details(): readonly Detail[];
  /** Why it waits for a press, also where plans are carried out at once. */
  doubt?: string;
  /** What the user should know first. */
  notes(): readonly string[];
  /** How its generators are set. */
  params?: GeneratorParams;
  /** What has been said of how its pictures are to look, and what new generators began with then. */
  looks?: Request['looks'];
  drawer?: GeneratorParams;
  /** The selected nodes that it is of. */
  nodeIds?: readonly (string | undefined)[];
  saidOf?: SaidOf;
  /** Its pictures in words. */
  names?: string;
  /** The same request once more, as things are now: what a card that waits would show today. */
  again?(): Promise<{ plan: Plan } | Unclear>;
  /** Another model that would do better, for the user to choose. */
  better?(): { label: string; take(): void } | null;
  /** The engine that it needs, and that has no key yet; null when there is nothing to be set up. */
  missing(): EngineId | null;
  /** How many pictures it buys; once it has been begun, those that are missing. */
  toBuy(): number;
  /** The same for questions to a model, where it asks any. */
  toAsk?(): number;
  /** Puts its nodes on the canvas; `words` are told before and after it. Plans without it need none. */
  place?: { words: string; run(): Promise<{ nodeIds: readonly string[]; words: string }> };
  carryOut(run: PlanRun): Promise<PlanEnding>;
}

/** A plan in a conversation. */
export interface PlanWork {
  readonly plan: Plan;
  /** What it was made for, in the user's words. */
  readonly request: string;
  /** What was on its card at first. */
  readonly first: string;
  phase: 'ready' | 'placing' | 'running' | 'done';
  /** What the user has agreed to; null before. */
  agreed: readonly Detail[] | null;
  /** Those that it has put on the canvas; null before. And what they were to make then. */
  nodeIds: readonly string[] | null;
  placed: string;
  words: string;
  hasFailed: boolean;
  /** What it has made so far. */
  made: { ids: readonly string[] };
  /** It has been carried out in part. */
  isBegun: boolean;
  steps: readonly PlanStep[];
  stop: AbortController;
}
