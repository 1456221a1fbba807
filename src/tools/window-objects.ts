/*
 * Puts the tools' functions where the canvas and the workbench publish theirs. Both ways to create
 * a card meet in `createTool`, which settles source, record and place before `createToolNode`
 * takes over. Nothing is reachable until `publishTools` has run.
 */
import { filled } from '../canvas/cards/record-fields';
import { activeMediaNode } from '../canvas/editing/selection/selected-media';
import { nodeById } from '../canvas/stage/node-list';
import { say } from '../canvas/stage/say';
import { clientToWorld, type Point } from '../canvas/stage/view/view';
import { publishOnCanvas, publishOnWorkbench } from '../shell/publishing';
import { createToolNode } from './create-tool';
import { runLayerSeparation } from './layers/separate-layers';
import { runMaskedEdit } from './masked-edit/run';
import { ON_SELECTED, openTool } from './workbench/open-tool';

interface ToolOptions {
  refinementParentResultId?: string;
  refinementStableRound?: number;
  /** The caller tells the user. */
  silentAfter?: boolean;
}

const CANVAS_MEMBERS = {
  createToolNode: createTool,
  createToolAtClient: (
    kind: string,
    label: string,
    subtitle: string,
    sourceId: string,
    clientX: number,
    clientY: number,
  ) => createTool(kind, label, subtitle, sourceId, clientToWorld(clientX, clientY)),
  runMaskedEdit,
  // False means that nothing was selected and nothing began; true comes only after the separation
  // has ended. If that fails, the promise rejects.
  async runLayerSeparationOnSelection(): Promise<boolean> {
    const node = activeMediaNode();
    if (!node) {
      say('请先选中一张图片或变体卡', true);
      return false;
    }
    await runLayerSeparation(node);
    return true;
  },
};

/** Without a source, the selected picture is it. */
async function createTool(
  kind: string,
  label = '',
  subtitle = '',
  sourceId = '',
  at?: Point | null,
  { silentAfter, ...refining }: ToolOptions = {},
) {
  // An id that no node has falls back to the selection too, just like an empty one.
  const source = nodeById(sourceId) ?? activeMediaNode();
  if (!source) throw new Error('先选中一张图片或变体卡');
  const record = filled({ label, subtitle, ...refining });
  // A missing place, null or undefined, is left out altogether and not handed on as a value.
  return createToolNode(kind, source, { record, ...(at && { at }), ...(silentAfter && { message: '' }) });
}

const WORKBENCH_MEMBERS = { openTool, ...ON_SELECTED };

/**
 * Taken from the objects themselves, so a member added there is typed here as well.
 */
declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
  interface WorkbenchMembers extends Readonly<typeof WORKBENCH_MEMBERS> {}
}

export function publishTools(): void {
  publishOnCanvas(CANVAS_MEMBERS);
  publishOnWorkbench(WORKBENCH_MEMBERS);
}
