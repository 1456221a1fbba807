import { graphStore } from '../../canvas/graph/open-graph';
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { isGroupNode } from '../../canvas/kinds/groups/group-node';
import { canvasNodes, nodeById } from '../../canvas/stage/node-list';
import type { StepWishes } from '../../canvas/stage/node-steps';
import { cancelNodeWork } from '../../canvas/stage/node-work/node-work';
import { requireProject } from '../../canvas/stage/project-scope';
import { say } from '../../canvas/stage/say';
import { type DagProgressEvent, type DagRunOutcome, runDag } from './dag';
import { runWorkflowNodeById, type WorkflowNodeDescriptor, workflowNodeDescriptor } from './workflow-steps';

export interface WorkflowOptions extends StepWishes {
  /** Asked before each node. One that has begun goes on, unless `cancelNodeWork` ends it. */
  shouldStop?(): boolean;
  /** A node has its result. */
  onProgress?(event: DagProgressEvent<WorkflowNodeDescriptor>): void;
  /** How it goes with the node that is being run. */
  onNodeStatus?(id: string, words: string): void;
}

/**
 * Carries out these nodes as one workflow, each after those that it works from. With `goesOn`, only what is missing is made.
 * It stops when its project leaves the canvas. Throws when there is nothing to run, or no order in which it could be.
 */
export async function runWorkflowByIds(
  ids: readonly string[],
  { shouldStop, onProgress, onNodeStatus, ...wishes }: WorkflowOptions = {},
): Promise<DagRunOutcome> {
  const scope = requireProject();
  const { showing } = scope ?? {};
  const wanted = await withMembers(ids);
  const nodes = canvasNodes().flatMap(({ vdId }) =>
    wanted.has(vdId) ? (workflowNodeDescriptor(vdId, wishes) ?? []) : [],
  );
  if (!showing || showing.aborted || !nodes.length) throw new Error('没有可运行的工作流节点');
  const announced = announcedFor([...wanted], wishes);
  const outcome = await runDag({
    // What the user has to do can be done by the time that it is a node's turn: only then it is asked what it takes.
    nodes: nodes.map((node) => ({ ...node, executionMode: 'auto' })),
    nodeIds: nodes.map(({ id }) => id),
    edges: [...graphStore().edges.values()],
    execute({ id }) {
      if (!nodeById(id)) return { status: 'failed', message: NOT_THERE };
      const due = workflowNodeDescriptor(id, wishes)?.pictures ?? 0;
      if (due > (announced.get(id) ?? 0)) return { status: 'failed', message: moreThan(announced.get(id) ?? 0, due) };
      let hasBegun = false;
      const onStatus = (words: string) => {
        // A stop that came while the node looked for what is missing.
        if (!hasBegun && shouldStop?.()) cancelNodeWork(id);
        hasBegun = true;
        onNodeStatus?.(id, words);
      };
      return runWorkflowNodeById(id, { ...wishes, onStatus });
    },
    onEvent: ({ node, ...event }) => onProgress?.({ ...event, node: workflowNodeDescriptor(node.id, wishes) ?? node }),
    explain({ nodeId, status, message = '' }) {
      // What holds up the one holds up all that follow.
      return status === 'skipped'
        ? message
        : `上游「${workflowNodeDescriptor(nodeId)?.label ?? ''}」未完成：${message}`;
    },
    shouldStop: () => showing.aborted || !!shouldStop?.(),
  });
  if (showing.aborted && outcome.cancelled) say(`「${scope?.project.name}」已离开画布，其余步骤没有运行`, true);
  return outcome;
}

/** How many pictures each of these nodes orders when all are carried out, as far as that is known before. */
function announcedFor(ids: readonly string[], wishes: StepWishes): ReadonlyMap<string, number> {
  const along = new Set(ids);
  return new Map(ids.map((id) => [id, workflowNodeDescriptor(id, { ...wishes, along })?.pictures ?? 0]));
}

/** Nobody has agreed to more than what was announced. */
function moreThan(announced: number, due: number): string {
  return `现在要生成 ${due} 张，之前说的是 ${announced} 张，所以没有运行。确认张数后可说「继续」`;
}

/** Why a node is not run that has left the canvas. */
export const NOT_THERE = '节点已被删除或合并';

/** With the members of groups in place of their cards. A card that cannot be expanded stays one. */
async function withMembers(ids: readonly string[]): Promise<ReadonlySet<string>> {
  const all = new Set<string>();
  for (const id of new Set(ids)) {
    const node = nodeById(id);
    const members = isGroupNode(node) ? (await expandCollapsedCard(node)).ids : [];
    for (const each of members.length ? members : [id]) all.add(each);
  }
  return all;
}
