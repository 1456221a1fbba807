import type { CanvasNode } from './canvas-node';
import type { WorkOutcome } from './node-work/work-outcome';

/** How a step is to be carried out. */
export interface StepWishes {
  /** Only what is missing is made: what has been paid for is not bought again. */
  goesOn?: boolean | undefined;
  /** What is there already is made anew, where the step would leave it as it is. */
  anew?: boolean | undefined;
  /** The ids of all nodes whose steps are carried out together: some work from what others are still to make. */
  along?: ReadonlySet<string> | undefined;
}

/** What is known of a step before it is carried out. */
interface StepAhead {
  /** What it does, in a few words. */
  label?: string | undefined;
  /** What the user has to do first: a workflow waits there. */
  awaits?: string | undefined;
  /** What it makes is looked over by the user before anything else goes on from there. */
  isReviewed?: boolean;
  /** How many pictures it orders. */
  pictures?: number;
  /** How often it asks a model for words, at most. */
  questions?: number;
}

/** What a kind's nodes do for the user. */
export interface NodeWork<Live extends CanvasNode> {
  /** The id of the AI engine that the node works with; empty without one. */
  engine?(node: Live): string;
  /**
   * Carries out what the node is there for, as a step of a workflow: without a press, and wherever the user looks. Kinds
   * without it have nothing that could be done for the user.
   */
  step?(node: Live, wishes?: StepWishes): Promise<WorkOutcome>;
  /** What such a step would be now. */
  ahead?(node: Live, wishes?: StepWishes): StepAhead;
  /** Keeps the last words of what was done for the node, and answers those before them. */
  keepWords?(node: Live, words: string): string;
}
