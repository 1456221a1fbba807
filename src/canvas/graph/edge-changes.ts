import type { EdgeRecord } from '../../contract/canvas-state';
import { failureText } from '../../contract/plain';
import type { CanvasNode } from '../stage/canvas-node';
import { pushUndoCommand } from '../stage/history/history';
import { forgetAbsentEnds, withAbsentEnds } from './absent-ends';
import { arrivingAt, graphPortForConnection, isPlan, structureInputCount, toolPictures } from './connection-rules';
import { connect, disconnect, graphStore, reconnect, restoreGraphEdges } from './open-graph';

/**
 * Connects two nodes at the named input, or at the one that the rules choose. Null when there is none, or when they are
 * connected there already; throws what speaks against it. The caller ends the change, and makes an undo step of it.
 */
export function createGraphEdge(
  from: CanvasNode,
  to: CanvasNode,
  role = 'flow',
  port = graphPortForConnection(from, to),
): Readonly<EdgeRecord> | null {
  if (from === to || !port) return null;
  const hasPicture = to.vdType === 'tool' && port === 'image' && graphStore().inputCount(to.vdId, port) > 0;
  if (hasPicture && toolPictures(to) === 1) return null;
  return connect({ from: from.vdId, to: to.vdId, port, role });
}

/**
 * Takes edges off the canvas as one undo step, and answers how many; the caller ends the change. `cameBack` is told whenever
 * they are there again.
 */
export function removeEdges(isLeaving: (edge: Readonly<EdgeRecord>) => boolean, cameBack?: () => void): number {
  const removed = disconnect(isLeaving);
  if (removed.length === 0) return 0;
  pushEdgeExchange(removed, [], cameBack);
  return removed.length;
}

/**
 * Connects pictures at the named input of a node, as far as they fit: they come to those that are there or, where only one
 * fits, in its place. One undo step; the caller ends the change. Answers what to say of those that have no room, if there
 * are any; throws why not when none fits.
 */
export function connectCanvasImages(sources: readonly CanvasNode[], target: CanvasNode, port: string): string {
  const { replaced, made, left } = fillInput(sources, target, port);
  if (made.length > 0) pushEdgeExchange(replaced, made);
  return left;
}

/**
 * Connects pictures at the named input of a node, as far as they fit, without an undo step. Answers the ids of the new
 * edges, and the edges that have given way, for `reconnect`. With `isSingle`, the first picture there gives way also where
 * there is room for more.
 */
export function fillInput(
  sources: readonly CanvasNode[],
  target: CanvasNode,
  port: string,
  isSingle = port !== 'structure',
): { replaced: ReturnType<typeof disconnect>; made: string[]; left: string } {
  const present = [...graphStore().edges.values()].filter((edge) => edge.to === target.vdId && edge.port === port);
  const isThere = ({ vdId }: CanvasNode) => present.some(({ from }) => from === vdId);
  if (isSingle && sources.some(isThere)) return { replaced: [], made: [], left: '' };
  const replaced = isSingle ? disconnect((edge) => edge === present[0]) : [];
  const made: string[] = [];
  const left: CanvasNode[] = [];
  let refusal: unknown;
  for (const source of sources) {
    try {
      // What takes the place of the first one is seen, however many come behind it.
      const present = isSingle ? graphStore().inputCount(target.vdId, port) : arrivingAt(target, port, source);
      made.push(connectImage(source, target, port, present).id);
      if (isSingle) break;
    } catch (failure) {
      refusal = failure;
      if (!isSingle && !isThere(source)) left.push(source);
    }
  }
  // Where there are several, it has the place of the one that it comes for.
  const edge = graphStore().edges.get(made[0] ?? '');
  if (edge) {
    restoreGraphEdges(
      [],
      replaced.map(({ place }) => ({ item: edge, place })),
    );
  }
  const reason = left.length ? `${left.length} 张未添加（${failureText(refusal)}）` : '';
  if (made.length > 0) return { replaced, made, left: reason };
  reconnect(replaced);
  throw refusal;
}

/** Connects a new node with one that may be merged into a card: the edge leads to that once it is back. */
export function connectMerged(edge: Omit<EdgeRecord, 'id'>): void {
  restoreGraphEdges(withAbsentEnds([{ id: `${edge.to}-${edge.from}`, ...edge }]));
}

/** Edges give way to others, as one undo step; the caller ends the change. Throws why not, and leaves all as it was then. */
export function replaceEdges(
  isLeaving: (edge: Readonly<EdgeRecord>) => boolean,
  wanted: readonly Omit<EdgeRecord, 'id'>[],
): void {
  const replaced = disconnect(isLeaving);
  const made: string[] = [];
  try {
    for (const edge of wanted) made.push(connect(edge)?.id ?? '');
  } catch (refusal) {
    disconnect(({ id }) => made.includes(id));
    reconnect(replaced);
    throw refusal;
  }
  pushEdgeExchange(replaced, made);
}

function connectImage(source: CanvasNode, target: CanvasNode, port: string, present: number): Readonly<EdgeRecord> {
  const most = port === 'structure' ? structureInputCount(target) : 1;
  if (present >= most) {
    throw new Error(`最多连接 ${most} 个${isPlan(target) ? '楼层' : '机位'}`);
  }
  const edge = createGraphEdge(source, target, port === 'style' ? 'style' : 'flow', port);
  if (!edge) throw new Error(port === 'structure' ? '这个机位已经连接' : '端口类型不兼容');
  return edge;
}

/**
 * Makes one undo step of edges that have gone and others that have come: undone and redone, the two change places. `cameBack`
 * is told whenever the first are there again.
 */
function pushEdgeExchange(gone: ReturnType<typeof disconnect>, come: readonly string[], cameBack?: () => void): void {
  const edges = gone.map(({ item }) => item);
  let takeBack = forgetAbsentEnds(edges);
  let [away, there] = [gone, new Set(come)];
  const exchange = () => {
    const back = away;
    away = disconnect(({ id }) => there.has(id));
    reconnect(back);
    there = new Set(back.map(({ item }) => item.id));
  };
  pushUndoCommand({
    undo() {
      exchange();
      takeBack();
      cameBack?.();
    },
    redo() {
      exchange();
      takeBack = forgetAbsentEnds(edges);
    },
  });
}
