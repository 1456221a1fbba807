import { getNodeDef } from '../../canvas/graph/core';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodeById, nodeIndex } from '../../canvas/stage/node-list';
import type { StepWishes } from '../../canvas/stage/node-steps';
import { followNodeWork } from '../../canvas/stage/node-work/node-work';
import type { WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import type { DagNode, WorkflowNodeResult } from './dag';

/** A node as a step of a workflow. */
export interface WorkflowNodeDescriptor extends DagNode {
  type: string;
  /** `data` is there already, `auto` is carried out, and `manual` takes the user. */
  executionMode: 'auto' | 'data' | 'manual';
  label: string;
  toolKind?: string;
  requiresReview?: boolean;
  /** How many pictures it orders. */
  pictures: number;
  /** How often it asks a model for words, at most. */
  questions: number;
}

export interface StepOptions extends StepWishes {
  /** Is told how it goes. */
  onStatus?: ((words: string) => void) | undefined;
}

/** What has become of a step. */
export interface StepResult extends Required<Omit<WorkflowNodeResult, 'nodeId'>> {
  status: 'success' | 'failed' | 'waiting' | 'cancelled';
}

const STATUSES = {
  made: 'success',
  nothing: 'failed',
  refused: 'failed',
  cancelled: 'cancelled',
  waiting: 'waiting',
} as const satisfies Record<WorkOutcome['ending'], StepResult['status']>;

/** What a node would do as a step now; null when there is no such node. */
export function workflowNodeDescriptor(id: string, wishes?: StepWishes): WorkflowNodeDescriptor | null {
  const node = nodeById(id);
  return node ? describeStep(node, wishes) : null;
}

/** How many pictures these nodes order when they are run together. */
export function picturesAhead(ids: readonly string[], wishes?: StepWishes): number {
  return sumAhead('pictures', ids, wishes);
}

/** The same for questions. */
export function questionsAhead(ids: readonly string[], wishes?: StepWishes): number {
  return sumAhead('questions', ids, wishes);
}

function sumAhead(what: 'pictures' | 'questions', ids: readonly string[], wishes?: StepWishes): number {
  const along = new Set(ids);
  return [...along].reduce((sum, id) => sum + (workflowNodeDescriptor(id, { ...wishes, along })?.[what] ?? 0), 0);
}

function describeStep(node: CanvasNode, wishes?: StepWishes): WorkflowNodeDescriptor {
  const { vdId: id, vdType: type, vdLabel, vdToolKind: toolKind } = node;
  const work = nodeKind(type)?.work;
  const { label, awaits, isReviewed, pictures = 0, questions = 0 } = work?.ahead?.(node, wishes) ?? {};
  return {
    id,
    type,
    executionMode: awaits ? 'manual' : work?.step ? 'auto' : 'data',
    label: label || vdLabel || getNodeDef(type)?.title || type,
    ...(awaits && { manualReason: awaits }),
    ...(toolKind && { toolKind }),
    ...(isReviewed && { requiresReview: true }),
    pictures: awaits ? 0 : pictures,
    questions: awaits ? 0 : questions,
  };
}

/** Carries out what one node is there for. Throws when there is no such node, and what its step throws. */
export async function runWorkflowNodeById(id: string, { onStatus, ...wishes }: StepOptions = {}): Promise<StepResult> {
  const node = nodeById(id);
  if (!node) throw new Error('工作流节点不存在');
  const { executionMode, manualReason = '等待人工操作' } = describeStep(node, wishes);
  if (executionMode === 'manual') return resultOf({ ending: 'waiting', ids: [], message: manualReason, failed: 0 });
  const step = nodeKind(node.vdType)?.work?.step;
  if (!step) return resultOf({ ending: 'made', ids: [], message: '输入已就绪', failed: 0 });
  const unfollow = followNodeWork(({ nodeId, words }) => {
    if (nodeId === id) onStatus?.(words);
  });
  const before = new Set(nodeIndex.keys());
  try {
    return resultOf(await step(node, wishes), before);
  } finally {
    unfollow();
  }
}

/** What has made nothing is no success. */
function resultOf({ ending, ids, message, failed }: WorkOutcome, before = new Set<string>()): StepResult {
  const created = ending === 'waiting' ? 0 : ids.filter((id) => !before.has(id)).length;
  return { status: STATUSES[ending], message, created, resultIds: ids, failed };
}
