import { failureText, isRecord } from '../../contract/plain';

/** A node as a run takes it. Whatever else it has goes along to `execute` and to the events. */
export interface DagNode {
  id: string;
  /** Only `manual` nodes are left to the user. */
  executionMode?: 'auto' | 'data' | 'manual';
  /** What the user has to do, for a manual one. */
  manualReason?: string | undefined;
}

interface DagEdge {
  from: string;
  to: string;
}

/** What `execute` answers; anything else is a plain success. Further fields go along. */
interface DagAnswer {
  /** `success`, `failed`, `waiting`, `skipped` or `cancelled`; also another one, which then counts as a success. */
  status: string;
  /** In words for the user. */
  message?: string;
}

/** What has become of one node. */
export interface WorkflowNodeResult extends DagAnswer {
  nodeId: string;
  /** How many new nodes have come of it. */
  created?: number;
  /** All that it has made or changed, now or earlier. */
  resultIds?: readonly string[];
  /** How much of what was asked for has failed. */
  failed?: number;
}

/** One node of a run has its result. */
export interface DagProgressEvent<Node extends DagNode = DagNode> {
  type: 'node';
  /** Its place in the order of the run, counted from 0. */
  index: number;
  total: number;
  node: Node;
  result: WorkflowNodeResult;
}

export interface DagRunOutcome {
  /** Nothing has failed, and nobody has stopped the run. */
  ok: boolean;
  cancelled: boolean;
  /** The ids of the nodes, as they were run. */
  order: string[];
  /** By the ids of the nodes. */
  results: Record<string, WorkflowNodeResult>;
  /** How many nodes there are of each status, and in all. */
  summary: Record<'total' | 'success' | 'failed' | 'waiting' | 'skipped' | 'cancelled', number> &
    Record<string, number>;
}

interface DagContext {
  index: number;
  total: number;
  /** The ids of the nodes that this one works from. */
  dependencies: string[];
  /** All results so far, by the ids of the nodes. */
  previous: Record<string, WorkflowNodeResult>;
}

interface DagRun<Node extends DagNode> {
  nodes?: readonly Node[];
  edges?: readonly DagEdge[];
  /** Those that are to run. */
  nodeIds?: readonly string[];
  execute?(node: Node, context: DagContext): unknown;
  onEvent?(event: DagProgressEvent<Node>): void;
  /** Asked before each node. */
  shouldStop?(): boolean;
  /** Why those are skipped that work from a node with this result, in words for the user. */
  explain?(blocker: WorkflowNodeResult): string;
}

type Links = Map<string, string[]>;

/** What doesn't let the nodes that follow run. */
const TERMINAL_BLOCKERS = new Set(['failed', 'waiting', 'skipped', 'cancelled']);

/** The ids that name one of the nodes, each once. */
export function normalizeScope(
  ids: readonly string[] | null | undefined,
  nodes: readonly DagNode[] | null | undefined,
): string[] {
  const known = new Set((nodes ?? []).flatMap((node) => node?.id || []));
  return [...new Set(ids ?? [])].filter((id) => known.has(id));
}

/** Which nodes of the scope each one works from, and which work from it. */
export function internalDependencies(
  ids: readonly string[] | null | undefined,
  edges: readonly DagEdge[] | null | undefined,
): { incoming: Links; outgoing: Links } {
  const links = (): Links => new Map((ids ?? []).map((id) => [id, []]));
  const [incoming, outgoing] = [links(), links()];
  for (const edge of edges ?? []) {
    if (!edge || edge.from === edge.to) continue;
    const [before, after] = [incoming.get(edge.to), outgoing.get(edge.from)];
    if (!before || !after || before.includes(edge.from)) continue;
    before.push(edge.from);
    after.push(edge.to);
  }
  return { incoming, outgoing };
}

/** Each node after those that it works from. `cycles` has those for which there is no such place. */
export function topologicalOrder(
  ids: readonly string[] | null | undefined,
  edges: readonly DagEdge[] | null | undefined,
): { order: string[]; cycles: string[]; incoming: Links; outgoing: Links } {
  const scope = [...new Set(ids ?? [])];
  const { incoming, outgoing } = internalDependencies(scope, edges);
  const awaited = new Map(scope.map((id) => [id, incoming.get(id)?.length ?? 0]));
  const order = scope.filter((id) => awaited.get(id) === 0);
  // It grows while it is gone through.
  for (const id of order) {
    for (const next of outgoing.get(id) ?? []) {
      const left = (awaited.get(next) ?? 0) - 1;
      awaited.set(next, left);
      if (left === 0) order.push(next);
    }
  }
  const placed = new Set(order);
  return { order, cycles: scope.filter((id) => !placed.has(id)), incoming, outgoing };
}

/** Runs nodes one after another, each after those that it works from. What one lacks keeps only those from running that follow it. */
export async function runDag<Node extends DagNode>({
  nodes = [],
  edges = [],
  nodeIds = [],
  execute = () => undefined,
  onEvent = () => {},
  shouldStop = () => false,
  explain = ({ nodeId, status }) => `上游 ${nodeId} 未成功（${status}）`,
}: DagRun<Node>): Promise<DagRunOutcome> {
  const byId = new Map(nodes.flatMap((node) => (node?.id ? [[node.id, node] as const] : [])));
  const { order, cycles, incoming } = topologicalOrder(normalizeScope(nodeIds, nodes), edges);
  if (cycles.length) throw new Error(`工作流存在循环依赖，无法自动运行：${cycles.join('、')}`);

  const results = new Map<string, WorkflowNodeResult>();
  let cancelled = false;
  for (const [index, id] of order.entries()) {
    cancelled = shouldStop();
    if (cancelled) break;
    const node = byId.get(id) ?? ({ id } as Node);
    const dependencies = [...(incoming.get(id) ?? [])];
    const blocker = dependencies
      .flatMap((each) => results.get(each) ?? [])
      .find(({ status }) => TERMINAL_BLOCKERS.has(status));
    const context = { index, total: order.length, dependencies, previous: Object.fromEntries(results) };
    const answer = blocker
      ? { status: 'skipped', message: explain(blocker) }
      : await answerOf(node, () => execute(node, context));
    const result = { ...answer, nodeId: id };
    results.set(id, result);
    onEvent({ type: 'node', index, total: order.length, node, result });
  }
  for (const id of order) {
    if (!results.has(id)) results.set(id, { nodeId: id, status: 'cancelled', message: '群组运行已取消' });
  }
  const summary: DagRunOutcome['summary'] = {
    total: results.size,
    success: 0,
    failed: 0,
    waiting: 0,
    skipped: 0,
    cancelled: 0,
  };
  for (const { status } of results.values()) summary[status] = (summary[status] ?? 0) + 1;
  return { ok: !cancelled && summary.failed === 0, cancelled, order, results: Object.fromEntries(results), summary };
}

async function answerOf(node: DagNode, execute: () => unknown): Promise<DagAnswer> {
  if (node.executionMode === 'manual') return { status: 'waiting', message: node.manualReason || '等待人工操作' };
  try {
    const answer = await execute();
    return { status: 'success', ...(typeof answer === 'object' ? answer : {}) };
  } catch (failure) {
    return { status: 'failed', message: isRecord(failure) ? failureText(failure, String(failure)) : String(failure) };
  }
}
