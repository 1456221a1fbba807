import { followersOf } from '../../../contract/followers';
import type { CanvasNode } from '../canvas-node';
import { nodeKind } from '../node-kinds';
import { nodeById, nodeIndex } from '../node-list';
import { type ProjectScope, projectScope } from '../project-scope';
import { say } from '../say';
import { redrawAround, redrawNodes } from '../scene/redrawing-nodes';
import { rafSync } from '../view/view';
import { refuse, refused, type WorkOutcome } from './work-outcome';

/** Something that can be done for a node and takes long. */
interface Job {
  /** What whoever else wants to work for the node is told meanwhile, and the node's first words of it. */
  readonly busy: string;
}

/** What goes on for one node, from the step in which it was begun. */
export interface OngoingWork {
  readonly scope: ProjectScope;
  readonly nodeId: string;
  readonly job: Job;
  /** On the page's clock. */
  readonly began: number;
  /** Aborted when the user cancels the work. */
  readonly signal: AbortSignal;
  /** How it goes, as the node's card or panel shows it. */
  readonly words: string;
  /** The node as it is on the canvas now; undefined while it is not there. */
  node(): CanvasNode | undefined;
  say(words: string): void;
  /**
   * The node is free for other work, whatever of this one still follows. The last words are kept by kinds that keep them;
   * later ones take their place, until other work has begun.
   */
  end(lastWords?: string): void;
}

interface Active extends OngoingWork {
  readonly controller: AbortController;
  words: string;
  /** When it began or ended, on the page's clock. */
  turned: number;
}

/** Until so many milliseconds after work has begun or ended, a press can be meant for what was before. */
const REACTION = 500;

/** What goes on in each project, by the ids of the nodes. */
const active = new Map<ProjectScope, Map<string, Active>>();

/** The latest work for each node, by its id. */
const latest = new Map<string, Active>();

const followers = followersOf<[work: OngoingWork]>('the work on nodes');

/** `run` is called whenever work for a node begins, gets on or ends. */
export const followNodeWork = followers.follow;

/** Something begins that takes long. Refused without a project, and while anything else goes on for the node. */
export function beginNodeWork(node: CanvasNode, job: Job): OngoingWork | WorkOutcome {
  const scope = projectScope();
  if (!scope) return refuse('请先打开项目');
  const refusal = refuseIfBusy(node);
  if (refusal) return refusal;
  const { vdId: nodeId } = node;
  const controller = new AbortController();
  const now = performance.now();
  const work: Active = {
    scope,
    nodeId,
    job,
    began: now,
    turned: now,
    controller,
    signal: controller.signal,
    words: job.busy,
    node: () => (scope.isOpen() ? nodeById(nodeId) : undefined),
    say(words) {
      if (words === work.words || !isActive(work)) return;
      work.words = words;
      const node = work.node();
      // What stands on a panel is not drawn on the canvas.
      if (node && !nodeKind(node.vdType)?.panel) redrawNodes([node]);
      followers.tell(work);
    },
    end(lastWords) {
      if (isActive(work)) {
        work.turned = performance.now();
        turn(work, () => active.get(scope)?.delete(nodeId));
      }
      const now = work.node();
      if (now && lastWords !== undefined && latest.get(nodeId) === work) {
        nodeKind(now.vdType)?.work?.keepWords?.(now, lastWords);
      }
    },
  };
  latest.set(nodeId, work);
  turn(work, () => active.set(scope, (active.get(scope) ?? new Map()).set(nodeId, work)));
  return work;
}

/** Says what goes on for a node already; null when it is free. */
export function refuseIfBusy(node: CanvasNode): WorkOutcome | null {
  const work = workOn(node);
  if (!work) return null;
  say(`${work.job.busy}，完成后再试`, true);
  return refused(work.job.busy);
}

/** What goes on for a node of the open canvas. */
export function workOn({ vdId }: CanvasNode): OngoingWork | undefined {
  const scope = projectScope();
  return scope ? active.get(scope)?.get(vdId) : undefined;
}

/** All that goes on for nodes that are on the canvas now. */
export function workOnCanvas(): OngoingWork[] {
  const scope = projectScope();
  return scope ? [...(active.get(scope)?.values() ?? [])].filter((work) => work.node()) : [];
}

/** Asks the work for a node to end, if there is any. False when there is no such node. */
export function cancelNodeWork(id: string): boolean {
  const scope = projectScope();
  if (scope) active.get(scope)?.get(id)?.controller.abort();
  return nodeIndex.has(id);
}

/**
 * What a press on a node's button does that begins work for it, and cancels that while it goes on. The second press of an
 * impatient hand, or one that comes a moment too late, does neither. `pressed` is on the page's clock.
 */
export function beginOrCancel(node: CanvasNode, begin: () => unknown, pressed = performance.now()): unknown {
  if (hadJustTurned(node, pressed)) return undefined;
  return workOn(node) ? cancelNodeWork(node.vdId) : begin();
}

/** Whether work for a node had just begun or ended at a time on the page's clock. */
export function hadJustTurned({ vdId }: CanvasNode, at: number): boolean {
  return at - (latest.get(vdId)?.turned ?? Number.NEGATIVE_INFINITY) < REACTION;
}

function isActive(work: Active): boolean {
  return active.get(work.scope)?.get(work.nodeId) === work;
}

/** Work begins or ends: the edges of its node flow meanwhile. */
function turn(work: Active, change: () => void): void {
  const node = work.node();
  redrawAround(node ? [node] : [], change);
  rafSync();
  followers.tell(work);
}
