import { invalidatePersistentPanels } from '../../canvas/editing/panels/panels';
import { setNodeRunning } from '../../canvas/graph/edges/running';
import { followMutations } from '../../canvas/stage/after-mutation';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { canvasNodes, nodeById, nodeIndex } from '../../canvas/stage/node-list';
import { type ProjectScope, projectScope } from '../../canvas/stage/project-scope';
import { showStatus } from '../generator/changes';
import { type GeneratorNode, isGeneratorNode } from '../generator/generator-node';

/** How a run has ended. */
export interface RunOutcome {
  made: number;
  failed: number;
  /** What the user has been told of it. */
  message: string;
  isCancelled: boolean;
}

/** The work of a generator, from the step in which it was started. */
export interface GeneratorRun {
  readonly scope: ProjectScope;
  readonly generatorId: string;
  /** Aborted when the user cancels the run. */
  readonly signal: AbortSignal;
  /** The generator as it is on the canvas now; undefined while it is not there. */
  generator(): GeneratorNode | undefined;
  /** How it goes. */
  say(status: string): void;
  /** The generator is free for the next run, whatever of this one still follows. */
  end(status: string): void;
}

interface Active extends GeneratorRun {
  readonly controller: AbortController;
  status: string;
  /** When it began or ended, on the page's clock. */
  turned: number;
}

/** Until so many milliseconds after a generator has begun or ended its work, a press can be meant for what was before. */
const REACTION = 500;

const active = new Set<Active>();

/** The latest run of each generator, by its id. */
const latest = new Map<string, Active>();

/** Generators that come onto the canvas again are seen to work while they do, and no longer. */
export function startActiveRuns(): void {
  followMutations('badges', () => {
    for (const node of canvasNodes()) {
      if (isGeneratorNode(node) && !!node.vdRunning !== isRunning(node)) setNodeRunning(node, isRunning(node));
    }
  });
}

/** A generator begins to work. Null when it does already, and without a project. */
export function beginRun({ vdId: generatorId }: CanvasNode): GeneratorRun | null {
  const scope = projectScope();
  if (!scope || runOf(scope, generatorId)) return null;
  const controller = new AbortController();
  const run: Active = {
    scope,
    generatorId,
    controller,
    signal: controller.signal,
    status: '',
    turned: performance.now(),
    generator() {
      const node = scope.isOpen() ? nodeById(generatorId) : undefined;
      return isGeneratorNode(node) ? node : undefined;
    },
    say(status) {
      run.status = status;
      const node = active.has(run) && run.generator();
      if (node) invalidatePersistentPanels([node]);
    },
    end(status) {
      if (active.delete(run)) {
        run.turned = performance.now();
        showRunning(run, false);
      }
      const node = run.generator();
      // What still follows of a cancelled run says nothing of the next one.
      if (node && latest.get(generatorId) === run) showStatus(node, status);
    },
  };
  active.add(run);
  latest.set(generatorId, run);
  showRunning(run, true);
  return run;
}

/** What a generator says of itself: how its run goes, or how the last one went. */
export function generatorStatus(node: GeneratorNode): string {
  return runOf(projectScope(), node.vdId)?.status || node.vdStatusText;
}

/** Whether a generator had just begun or ended its work at a time on the page's clock. */
export function hadJustTurned({ vdId }: CanvasNode, at: number): boolean {
  return at - (latest.get(vdId)?.turned ?? Number.NEGATIVE_INFINITY) < REACTION;
}

export function isRunning({ vdId }: CanvasNode): boolean {
  return runOf(projectScope(), vdId) !== undefined;
}

/** Ends the run of a generator at once, if there is one. False when there is no such node. */
export function cancelGeneratorById(id: string): boolean {
  runOf(projectScope(), id)?.controller.abort();
  return nodeIndex.has(id);
}

function runOf(scope: ProjectScope | null, generatorId: string): Active | undefined {
  return [...active].find((run) => run.scope === scope && run.generatorId === generatorId);
}

function showRunning(run: GeneratorRun, isRunning: boolean): void {
  const node = run.generator();
  if (!node) return;
  setNodeRunning(node, isRunning);
  invalidatePersistentPanels([node]);
}
