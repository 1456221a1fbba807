import type { EdgeRecord } from '../../contract/canvas-state';
import { followersOf } from '../../contract/followers';
import { failureText, isRecord } from '../../contract/plain';
import { registerRuntimeStats } from '../../shell/runtime-stats';
import { followMutations } from '../stage/after-mutation';
import type { CanvasNode } from '../stage/canvas-node';
import { type Taken, taken } from '../stage/history/taken-places';
import type { LostInput } from '../stage/node-in-graph';
import { nodeKind } from '../stage/node-kinds';
import { type NodeEntry, nodeById, nodes, rebuildNodeIndex } from '../stage/node-list';
import { type Graph, GraphStore } from './graph-store';
import { inputAdded, inputRemoved } from './inputs';

/** An edge that was taken off the graph, with all that it needs to put it back. */
interface RemovedEdge extends Taken<EdgeRecord> {
  lost?: LostInput;
}

/** Nobody else changes it: whoever is at the end of an edge would not hear of it. */
let store = new GraphStore();

/** The index of the nodes that the store knows. */
let known: ReadonlyMap<string, NodeEntry> | null = null;

const followers = followersOf<[ends: ReadonlySet<CanvasNode>]>('the connections');

/** `run` is told of the nodes at the ends of edges that have come or gone, once for all that did so together. */
export const followConnections = followers.follow;

/** Keeps the open canvas's graph in step with its nodes. */
export function startOpenGraph(): void {
  followMutations('graph', syncGraphStoreNodes);
  registerRuntimeStats(() => ({ edges: store.edges.size }));
}

/** The graph of the open canvas. */
export function graphStore(): Graph {
  return store;
}

/** Gives the canvas a fresh, empty graph: when a project opens and when a whole state is restored. */
export function newGraphStore(): void {
  store = new GraphStore();
  known = null;
}

/** Brings the graph's nodes up to date with the canvas; a node that left takes its edges with it. */
export function syncGraphStoreNodes(): void {
  const index = rebuildNodeIndex();
  if (index === known) return;
  known = index;
  disconnect(({ from, to }) => !index.has(from) || !index.has(to));
  store.syncNodes(nodes);
}

/**
 * Connects two nodes at this very input, or at the first one. Null when the same edge is there already; throws what speaks
 * against it. The user has not asked for one that only takes another's place.
 */
export function connect(wanted: Partial<EdgeRecord>, isAsked = true): Readonly<EdgeRecord> | null {
  syncGraphStoreNodes();
  const edge = store.edges.get(store.addEdge(wanted) ?? '');
  if (!edge) return null;
  const isOnly = store.inputCount(edge.to, edge.port) === 1;
  ask(edge, (target) => inputAdded(target, edge, isAsked, isOnly));
  tellEnds([edge]);
  return edge;
}

/** Takes edges off the graph. The answer is for `reconnect`. */
export function disconnect(isLeaving: (edge: Readonly<EdgeRecord>) => boolean): RemovedEdge[] {
  // A node that takes its edges along is not on the canvas any more.
  const before = known;
  const leaving = taken(store.edges.values(), isLeaving);
  for (const { item } of leaving) store.removeEdge(item.id);
  rebuildNodeIndex();
  const removed = leaving.map((edge) => ({
    ...edge,
    lost: takeInput(edge.item, before?.get(edge.item.from)?.sceneNode),
  }));
  tellEnds(leaving.map(({ item }) => item));
  return removed;
}

/**
 * Puts edges back into their places in the order of all, and gives their targets what these have lost. A restored version
 * may have brought some of them back already.
 */
export function reconnect(removed: readonly RemovedEdge[]): void {
  syncGraphStoreNodes();
  const back = removed.filter(({ item }) => !isThere(item) && add(item));
  store.putInPlace(removed);
  for (const { item, lost } of back.toReversed()) ask(item, (target) => lost?.putBack(target));
  tellEnds(back.map(({ item }) => item));
}

/**
 * Puts stored edges onto the graph under their own ids; `places` brings some back to where they stood among all. Answers
 * those that cannot be there: an end is not on the canvas, or the graph refuses the edge. A load keeps these, so that no
 * save loses them.
 */
export function restoreGraphEdges(
  records: readonly EdgeRecord[],
  places: readonly Taken<EdgeRecord>[] = [],
): EdgeRecord[] {
  syncGraphStoreNodes();
  const edges = records.filter(isRecord);
  const refused = edges.filter((record) => !isThere(record) && !add(record));
  store.putInPlace(places);
  tellEnds(edges);
  return refused;
}

/**
 * Takes edges off the graph while others stand in for them, as those of a group's card do for its members'. The nodes at
 * their ends lose nothing by it. The answer is for `restoreGraphEdges`.
 */
export function withdrawEdges(isLeaving: (edge: Readonly<EdgeRecord>) => boolean): Taken<EdgeRecord>[] {
  syncGraphStoreNodes();
  const leaving = taken(store.edges.values(), isLeaving);
  for (const { item } of leaving) store.removeEdge(item.id);
  tellEnds(leaving.map(({ item }) => item));
  return leaving;
}

/** Tells the node at an edge's end what it has lost: also what came from the nodes for which the edge's beginning stood. */
function takeInput(edge: EdgeRecord, source: CanvasNode | undefined): LostInput | undefined {
  const behind = (source && nodeKind(source.vdType)?.graph?.seenFor?.(source, edge)) ?? [];
  const lost = [edge, ...behind].flatMap((each) => ask(each, (target) => inputRemoved(target, each)) ?? []);
  return lost.length > 0
    ? {
        putBack(again) {
          for (const each of lost.toReversed()) each.putBack(again);
        },
      }
    : undefined;
}

function isThere({ id, from, to, port }: EdgeRecord): boolean {
  const present = store.edges.get(id);
  return !!present && present.from === from && present.to === to && present.port === port;
}

function add(record: EdgeRecord): boolean {
  // Ends are missing where a node's kind is unknown to this version: nothing is wrong with the edge.
  if (!store.nodes.has(record.from) || !store.nodes.has(record.to)) return false;
  try {
    return store.addEdge(record) !== null;
  } catch (refusal) {
    console.warn('[graph] 恢复连线失败', record, failureText(refusal));
    return false;
  }
}

/** Asks the node that an edge ends at, if it is on the canvas. When it fails, the edge comes or goes all the same. */
function ask<Answer>({ to }: EdgeRecord, question: (target: CanvasNode) => Answer): Answer | undefined {
  const target = nodeById(to);
  try {
    return target && question(target);
  } catch (failure) {
    console.error(`[graph] node ${to} could not take note of its inputs`, failure);
    return undefined;
  }
}

function tellEnds(edges: readonly EdgeRecord[]): void {
  const ends = edges.flatMap(({ from, to }) => [from, to]);
  if (ends.length) followers.tell(new Set(ends.flatMap((id) => nodeById(id) ?? [])));
}
