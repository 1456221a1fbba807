/*
 * Puts workflow and report functions where code outside the modules can call them: the ones that
 * order and run a graph in one object through `publish`, the others as canvas members through
 * `publishOnCanvas`. Several are wrapped, so that a caller can hand over a page element whose text
 * then follows the run. Importing the module publishes nothing; that waits for the call of
 * `publishCopilot`.
 */
import { cancelNodeWork } from '../canvas/stage/node-work/node-work';
import { publish, publishOnCanvas } from '../shell/publishing';
import { canvasSummary } from './reports/canvas-summary';
import { debugState } from './reports/debug-state';
import { internalDependencies, normalizeScope, runDag, topologicalOrder } from './workflows/dag';
import {
  createLayoutWorkflowFromIds,
  createRenderWorkflowFromIds,
  createSoftWorkflowFromIds,
} from './workflows/make-workflows';
import { runWorkflowByIds, type WorkflowOptions } from './workflows/run-workflow';
import { runGeneratorById, runLayoutCopyById, runUpscaleByIds } from './workflows/single-runs';
import { runWorkflowNodeById, type StepOptions, workflowNodeDescriptor } from './workflows/workflow-steps';

const OBJECTS = { VDWorkflowRuntime: { normalizeScope, internalDependencies, topologicalOrder, runDag } };

interface ToolOptions {
  /** Shows how it goes. */
  statusEl?: Element | null;
  /** What furnishes the rooms is listed anew, where there is a list already. */
  forceSoft?: boolean;
}

const CANVAS_MEMBERS = {
  createRenderWorkflowFromIds,
  createSoftWorkflowFromIds,
  createLayoutWorkflowFromIds,
  runGeneratorById: (id: string, statusEl?: Element | null) => runGeneratorById(id, { onStatus: toldOn(statusEl) }),
  cancelGeneratorById: cancelNodeWork,
  runUpscaleByIds,
  runLayoutCopyById,
  // Takes the id alone, so the wishes that `workflowNodeDescriptor` accepts as a second argument
  // cannot be given from here.
  workflowNodeDescriptor: (id: string) => workflowNodeDescriptor(id),
  // `options` is spread last: an `onStatus` or `anew` in it wins over `statusEl` and `forceSoft`.
  runWorkflowNodeById: (id: string, { statusEl, forceSoft, ...options }: StepOptions & ToolOptions = {}) =>
    runWorkflowNodeById(id, { onStatus: toldOn(statusEl), anew: forceSoft, ...options }),
  runWorkflowByIds: (ids: readonly string[], { statusEl, forceSoft, ...options }: WorkflowOptions & ToolOptions = {}) =>
    runWorkflowByIds(ids, {
      anew: forceSoft,
      ...options,
      // Comes after the spread, which would otherwise put the caller's `onNodeStatus` in its
      // place; both the element and the caller are told.
      onNodeStatus(id, words) {
        toldOn(statusEl)?.(words);
        options.onNodeStatus?.(id, words);
      },
    }),
  getCanvasState: canvasSummary,
  __debugState: debugState,
};

function toldOn(element: Element | null | undefined): ((words: string) => void) | undefined {
  // Without an element there is no callback at all, hence the `?.` where it is called at once.
  if (!element) return undefined;
  return (words) => {
    element.textContent = words;
  };
}

declare global {
  // Derived from the constants, so that a member added there is typed here without a second list.
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishCopilot(): void {
  publish(OBJECTS);
  publishOnCanvas(CANVAS_MEMBERS);
}
