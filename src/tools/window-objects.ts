import { filled } from '../canvas/cards/record-fields';
import { activeMediaNode } from '../canvas/editing/selection/selected-media';
import { nodeById } from '../canvas/stage/node-list';
import type { Point } from '../canvas/stage/view/view';
import { publishOnCanvas } from '../shell/publishing';
import { createToolNode } from './create-tool';
import { runMaskedEdit } from './masked-edit/run';

interface ToolOptions {
  refinementParentResultId?: string;
  refinementStableRound?: number;
  /** The caller tells the user. */
  silentAfter?: boolean;
}

const CANVAS_MEMBERS = {
  /** Without a source, the selected picture is it. */
  async createToolNode(
    kind: string,
    label = '',
    subtitle = '',
    sourceId = '',
    at?: Point | null,
    { silentAfter, ...refining }: ToolOptions = {},
  ) {
    const source = nodeById(sourceId) ?? activeMediaNode();
    if (!source) throw new Error('先选中一张图片或变体卡');
    const record = filled({ label, subtitle, ...refining });
    return createToolNode(kind, source, { record, ...(at && { at }), ...(silentAfter && { message: '' }) });
  },
  runMaskedEdit,
};

declare global {
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishTools(): void {
  publishOnCanvas(CANVAS_MEMBERS);
}
