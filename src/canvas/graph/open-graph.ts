import type { EdgeRecord } from '../../contract/canvas-state';
import { failureText, isRecord } from '../../contract/plain';
import { registerRuntimeStats } from '../../shell/runtime-stats';
import { followMutations } from '../engine/after-mutation';
import { type Taken, taken } from '../engine/history/places';
import { nodes, rebuildNodeIndex } from '../engine/node-list';
import { GraphStore } from './graph-store';

let store = new GraphStore();

/** The index of the nodes that the store knows. */
let known: ReadonlyMap<string, unknown> | null = null;

/** Keeps the open canvas's graph in step with its nodes. */
export function startGraph(): void {
  followMutations('graph', syncGraphStoreNodes);
  registerRuntimeStats(() => ({ edges: store.edges.size }));
}

/** The graph of the open canvas. */
export function graphStore(): GraphStore {
  return store;
}

/** Gives the canvas a fresh, empty graph: when a project opens and when a whole state is restored. */
export function newGraphStore(): GraphStore {
  store = new GraphStore();
  known = null;
  return store;
}

/** Brings the graph's nodes up to date with the canvas; a node that left takes its edges with it. */
export function syncGraphStoreNodes(): void {
  const index = rebuildNodeIndex();
  if (index === known) return;
  known = index;
  store.syncNodes(nodes);
}

/** Takes edges off the graph. `restoreEdges` brings them back into their places in the order of all edges. */
export function removeEdges(isLeaving: (edge: EdgeRecord) => boolean): Taken<EdgeRecord>[] {
  const leaving = taken(store.edges.values(), isLeaving);
  for (const { item } of leaving) store.removeEdge(item.id);
  return leaving;
}

/**
 * Puts saved or removed edges back under their own ids; `places` brings removed ones back into their places in the
 * order of all edges. Answers those that cannot be: an end is not on the canvas, or the graph refuses the edge. A load
 * keeps these, so that no save loses them.
 */
export function restoreEdges(records: readonly EdgeRecord[], places: readonly Taken<EdgeRecord>[] = []): EdgeRecord[] {
  syncGraphStoreNodes();
  const refused = records.filter((record) => isRecord(record) && !restored(record));
  store.putInPlace(places);
  return refused;
}

function restored(record: EdgeRecord): boolean {
  const present = store.edges.get(record.id);
  if (present && present.from === record.from && present.to === record.to && present.port === record.port) return true;
  // Ends are missing where a node's kind is unknown to this version: nothing is wrong with the edge.
  if (!store.nodes.has(record.from) || !store.nodes.has(record.to)) return false;
  try {
    return store.addEdge(record) !== null;
  } catch (refusal) {
    console.warn('[graph] 恢复连线失败', record, failureText(refusal));
    return false;
  }
}
