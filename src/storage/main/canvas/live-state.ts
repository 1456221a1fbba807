import { createHash } from 'node:crypto';
import type { CanvasDiff, CanvasState, EdgeRecord, NodeRecord } from '../../../contract/canvas-state';
import { isRecord } from '../../../contract/plain';
import { inOrder } from '../../../contract/record-order';

/**
 * A canvas state in the form in which a difference is applied in the time of the difference.
 * The maps keep the order of the records: one that is replaced keeps its place, a new one comes last.
 * Records are replaced whole and never changed, so a state that was handed out stays as it was.
 */
export interface LiveState {
  meta: Omit<CanvasState, 'nodes' | 'edges'>;
  nodes: Map<string, NodeRecord>;
  edges: Map<string, EdgeRecord>;
}

/** Each takes some kilobytes in the window. The largest boards have some thousands. */
const MOST_RECORDS = 2 ** 18;

const META_KEYS = ['version', 'anchor', 'rooms', 'materials', 'currentRoom', 'stage'] as const;

export function validCanvasState(value: unknown): value is CanvasState {
  if (!isRecord(value) || !Array.isArray(value.nodes)) return false;
  return value.nodes.length + (Array.isArray(value.edges) ? value.edges.length : 0) <= MOST_RECORDS;
}

export function liveState(state: CanvasState): LiveState {
  const { nodes, edges, ...meta } = state;
  return { meta, nodes: byId(nodes), edges: byId(edges) };
}

/** The state as it is stored and sent. Its records belong to the cache: read them, never write. */
export function plainState({ meta, nodes, edges }: LiveState): CanvasState {
  return { ...meta, edges: [...edges.values()], nodes: [...nodes.values()] };
}

/** The text of the base file. */
export function stateText(state: LiveState): string {
  return JSON.stringify(plainState(state), null, 2);
}

export function copyState({ meta, nodes, edges }: LiveState): LiveState {
  return { meta: { ...meta }, nodes: new Map(nodes), edges: new Map(edges) };
}

export function applyCanvasDiff(state: LiveState, diff: CanvasDiff): LiveState {
  for (const key of META_KEYS) {
    if (Object.hasOwn(diff.meta, key)) Object.assign(state.meta, { [key]: diff.meta[key] });
  }
  for (const id of diff.nodeDeletes) state.nodes.delete(id);
  for (const node of diff.nodeUpserts) state.nodes.set(node.id, node);
  for (const id of diff.edgeDeletes) state.edges.delete(id);
  for (const edge of diff.edgeUpserts) state.edges.set(edge.id, edge);
  if (diff.nodeOrder) state.nodes = inOrder(state.nodes, diff.nodeOrder);
  if (diff.edgeOrder) state.edges = inOrder(state.edges, diff.edgeOrder);
  return state;
}

/** The difference that leads from any state to `next`, order included: everything goes, everything comes. */
export function wholeDiff(from: LiveState, next: LiveState): CanvasDiff {
  const meta: CanvasDiff['meta'] = {};
  if (from.meta.anchor) meta.anchor = null;
  if (from.meta.currentRoom) meta.currentRoom = '';
  return {
    nodeUpserts: [...next.nodes.values()],
    nodeDeletes: [...from.nodes.keys()],
    edgeUpserts: [...next.edges.values()],
    edgeDeletes: [...from.edges.keys()],
    meta: { ...meta, ...next.meta },
  };
}

/**
 * Entries that are no records are left out. A record without an id of its own, or with one that is
 * taken, gets an id made from its content and place: the same at every load, so that the journal's
 * lines find it again.
 */
function byId<Stored extends { id: string }>(entries: unknown): Map<string, Stored> {
  const records = new Map<string, Stored>();
  if (!Array.isArray(entries)) return records;
  entries.forEach((entry: unknown, place) => {
    if (!isRecord(entry)) return;
    const record = hasId<Stored>(entry) && !records.has(entry.id) ? entry : { ...entry, id: lastingId(entry, place) };
    if (hasId<Stored>(record)) records.set(record.id, record);
  });
  return records;
}

function hasId<Stored extends { id: string }>(record: Record<string, unknown> | Stored): record is Stored {
  return typeof record.id === 'string' && record.id !== '';
}

function lastingId(record: unknown, place: number): string {
  const digest = createHash('sha256')
    .update(`${place}:${JSON.stringify(record)}`)
    .digest('hex');
  return `migrated-${digest.slice(0, 8)}`;
}
