import type { CanvasDiff, CanvasMeta, CanvasState, EdgeRecord, NodeRecord } from '../../contract/canvas-state';
import { clonePlain, isRecord } from '../../contract/plain';
import { type OrderChange, orderChange } from '../../contract/record-order';

/**
 * A canvas as the main process holds it. Its records are private copies: nothing changes them, so
 * snapshots share those that stayed the same.
 */
export interface SaveSnapshot {
  nodes: ReadonlyMap<string, NodeRecord>;
  edges: ReadonlyMap<string, EdgeRecord>;
  meta: CanvasMeta;
}

interface SaveDiff {
  diff: CanvasDiff;
  hasChanges: boolean;
  /** What the main process holds once the difference is saved. */
  stateSnapshot: SaveSnapshot;
}

/** The id of the record that stands for one of which nobody knows whether and how it is saved. */
const DOUBTED = '';

const META_KEYS = ['stage', 'rooms', 'materials', 'currentRoom', 'anchor', 'version'] as const;

/** The snapshot of a state whose records belong to nobody else. */
export function snapshotState(state: CanvasState): SaveSnapshot {
  return { nodes: byId(state.nodes), edges: byId(state.edges), meta: metaOf(state) };
}

/** The whole state again. Its records are the snapshot's own; whoever changes them copies them first. */
export function snapshotContent({ nodes, edges, meta }: SaveSnapshot): CanvasState {
  return {
    version: meta.version ?? 0,
    ...(meta.anchor && { anchor: meta.anchor }),
    rooms: meta.rooms ?? {},
    materials: meta.materials ?? {},
    ...(meta.currentRoom && { currentRoom: meta.currentRoom }),
    stage: meta.stage ?? { x: 0, y: 0, scale: 1 },
    edges: [...edges.values()],
    nodes: [...nodes.values()],
  };
}

/** What turns the saved canvas into `state`, in copies that later changes of the canvas do not reach. */
export function buildSaveDiff(saved: SaveSnapshot, state: CanvasState): SaveDiff {
  const nodes = compare(saved.nodes, state.nodes);
  const edges = compare(saved.edges, state.edges);
  const now = metaOf(state);
  const changedKeys = META_KEYS.filter((key) => !samePlain(now[key], saved.meta[key]));
  const meta: CanvasMeta = clonePlain(Object.fromEntries(changedKeys.map((key) => [key, now[key]])));
  const diff: CanvasDiff = {
    nodeUpserts: nodes.upserts,
    nodeDeletes: nodes.deletes,
    edgeUpserts: edges.upserts,
    edgeDeletes: edges.deletes,
    meta,
    ...(nodes.order && { nodeOrder: nodes.order }),
    ...(edges.order && { edgeOrder: edges.order }),
  };
  const lists = [nodes.upserts, nodes.deletes, nodes.order, edges.upserts, edges.deletes, edges.order, changedKeys];
  return {
    diff,
    hasChanges: lists.some((list) => list && list.length > 0),
    stateSnapshot: { nodes: nodes.now, edges: edges.now, meta: { ...saved.meta, ...meta } },
  };
}

/**
 * The snapshot after a save that failed. Some of the difference may still have reached the disk, so
 * everything it touched counts as changed until a later save has carried it.
 */
export function doubtSnapshot(saved: SaveSnapshot, diff: CanvasDiff): SaveSnapshot {
  return {
    nodes: doubt(saved.nodes, { id: DOUBTED, type: '' }, diff.nodeUpserts, diff.nodeDeletes, diff.nodeOrder),
    edges: doubt(
      saved.edges,
      { id: DOUBTED, from: '', to: '', port: '', role: '' },
      diff.edgeUpserts,
      diff.edgeDeletes,
      diff.edgeOrder,
    ),
    meta: Object.fromEntries(Object.entries(saved.meta).filter(([key]) => !Object.hasOwn(diff.meta, key))),
  };
}

/** Absent, null and empty values of the optional keys are the same, and a cleared one must survive JSON. */
function metaOf({ stage, rooms, materials, currentRoom, anchor, version }: CanvasState): CanvasMeta {
  return {
    stage,
    rooms: rooms ?? {},
    materials: materials ?? {},
    currentRoom: currentRoom || '',
    anchor: anchor || null,
    version,
  };
}

function byId<Item extends { id: string }>(records: Item[]): Map<string, Item> {
  return new Map(records.filter(isRecord).map((record) => [record.id, record]));
}

function compare<Item extends { id: string }>(saved: ReadonlyMap<string, Item>, records: Item[]) {
  const now = new Map<string, Item>();
  const upserts: Item[] = [];
  for (const record of records) {
    const before = saved.get(record.id);
    if (before && samePlain(record, before)) {
      now.set(record.id, before);
    } else {
      const copy = clonePlain(record);
      now.set(record.id, copy);
      upserts.push(copy);
    }
  }
  const deletes = [...saved.keys()].filter((id) => !now.has(id));
  return { now, upserts, deletes, order: orderChange(saved, now, (id) => saved.get(id)?.id !== DOUBTED) };
}

function doubt<Item extends { id: string }>(
  saved: ReadonlyMap<string, Item>,
  unknown: Item,
  upserts: Item[],
  deletes: string[],
  order: OrderChange = [],
): Map<string, Item> {
  const doubted = new Map(saved);
  const moved = order.flatMap(([, ...ids]) => ids);
  for (const id of [...upserts.map((record) => record.id), ...deletes, ...moved]) doubted.set(id, unknown);
  return doubted;
}

/**
 * Whether a live value would be stored as the saved one is. Comparing the values is several times
 * cheaper than writing both as text; the texts decide only where the values differ, because some
 * of them (dates, numbers that JSON does not know) look otherwise once they are stored.
 */
function samePlain(live: unknown, saved: unknown): boolean {
  return sameContent(live, saved) || JSON.stringify(live) === JSON.stringify(saved);
}

function sameContent(live: unknown, saved: unknown): boolean {
  if (live === saved) return true;
  if (typeof live !== 'object' || typeof saved !== 'object' || live === null || saved === null) return false;
  if (Array.isArray(live)) {
    return Array.isArray(saved) && live.length === saved.length && live.every((item, i) => sameContent(item, saved[i]));
  }
  if (Array.isArray(saved)) return false;
  return sameFields(live as Record<string, unknown>, saved as Record<string, unknown>);
}

function sameFields(live: Record<string, unknown>, saved: Record<string, unknown>): boolean {
  let stored = 0;
  for (const key in live) {
    const value = live[key];
    if (value === undefined) continue;
    if (!sameContent(value, saved[key])) return false;
    stored++;
  }
  for (const key in saved) if (saved[key] !== undefined) stored--;
  return stored === 0;
}
