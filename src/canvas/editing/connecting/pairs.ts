import { graphPortForConnection } from '../../graph/connection-rules';
import { createGraphEdge } from '../../graph/edge-changes';
import { graphStore } from '../../graph/open-graph';
import type { PortSide } from '../../graph/ports/ports';
import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import { say } from '../../stage/say';
import { beginCreationCapture, commitCreationCapture } from '../history/creation';

/** What the user draws edges from: the port that was pressed, and the same ones of all that is selected with it. */
export interface Beginning {
  /** The pressed node first. */
  nodes: readonly CanvasNode[];
  side: PortSide;
}

/** The source and the target of an edge between one of the nodes and the one at the other end. */
function pair(node: CanvasNode, end: CanvasNode, side: PortSide): [from: CanvasNode, to: CanvasNode] {
  return side === 'out' ? [node, end] : [end, node];
}

/** Whether an edge can be drawn from a node to this end now. */
export function canEnd(node: CanvasNode, end: CanvasNode, side: PortSide): boolean {
  const [from, to] = pair(node, end, side);
  return node !== end && (graphPortForConnection(from, to) !== null || !!broughtAgain(from, to));
}

/** How a node gets again what an edge from there had brought, when that edge is still there. */
function broughtAgain(from: CanvasNode, to: CanvasNode): (() => void) | undefined {
  const isThere = [...(graphStore().incoming.get(to.vdId) ?? [])].some(
    (id) => graphStore().edges.get(id)?.from === from.vdId,
  );
  return isThere ? nodeKind(to.vdType)?.graph?.broughtAgain?.(to, from) : undefined;
}

/** Connects all the nodes with one end, as far as they fit, as one undo step. */
export function connectAll({ nodes, side }: Beginning, end: CanvasNode): void {
  const capture = beginCreationCapture();
  const others = nodes.filter((node) => node !== end);
  const made = others.filter((node) => {
    const again = broughtAgain(...pair(node, end, side));
    again?.();
    return again || tryConnect(...pair(node, end, side));
  }).length;
  const skipped = others.length - made;
  if (!made) {
    say(`没有可连接的匹配端口${skipped ? `，已跳过 ${skipped} 个不匹配节点` : ''}`, true);
    return;
  }
  commitCreationCapture(capture, made > 1 ? '批量创建节点连线' : '创建节点连线');
  const done = made > 1 ? `已批量连接 ${made} 条` : '已连接';
  afterMutation(skipped ? `${done} · 跳过 ${skipped} 个不匹配节点` : done);
}

/** Connects two nodes where they fit; answers whether they do. The caller ends the change, and makes an undo step of it. */
export function tryConnect(...edge: Parameters<typeof createGraphEdge>): boolean {
  try {
    return createGraphEdge(...edge) !== null;
  } catch {
    // The graph refuses what does not fit.
    return false;
  }
}
