import { nodeIndex } from '../../canvas/stage/node-list';
import type { EdgeRecord, NodeRecord } from '../../contract/canvas-state';

/**
 * Records of the open canvas that are not on it: of kinds that this version cannot build, or damaged
 * ones. The user sees nothing of them; every save writes them back as they were read.
 */
interface Kept<Item> {
  records: Item[];
  /** Where each record stood among those it was loaded with, by id. */
  places: ReadonlyMap<string, number>;
}

let keptNodes: Kept<NodeRecord> = { records: [], places: new Map() };
let keptEdges: Kept<EdgeRecord> = { records: [], places: new Map() };
/** What the edges on the canvas were stored with beside what this version knows of them, by id. */
let edgeExtras: ReadonlyMap<string, Record<string, unknown>> = new Map();

/** The answer brings back what is kept now, after another state has been tried on the canvas. */
export function holdKeptRecords(): () => void {
  const held = { keptNodes, keptEdges, edgeExtras };
  return () => {
    ({ keptNodes, keptEdges, edgeExtras } = held);
  };
}

export function forgetKeptRecords(): void {
  keepNodes([], []);
  keepEdges([], []);
}

/** Keeps those of the loaded nodes that could not be put on the canvas. */
export function keepNodes(loaded: readonly NodeRecord[], unbuilt: NodeRecord[]): void {
  keptNodes = keep(loaded, unbuilt);
}

/**
 * Keeps those of the loaded edges that the graph did not take. Between nodes that the user sees, another one spoke against
 * them: they come after all others, or they would be first the next time, in the place of what was drawn since then.
 */
export function keepEdges(loaded: readonly EdgeRecord[], refused: EdgeRecord[]): void {
  edgeExtras = new Map(
    loaded.flatMap(({ id, from, to, port, role, ...extras }) => (Object.keys(extras).length > 0 ? [[id, extras]] : [])),
  );
  const misfits = new Set(refused.filter(({ from, to }) => nodeIndex.has(from) && nodeIndex.has(to)));
  const others = refused.filter((edge) => !misfits.has(edge));
  keptEdges = keep(
    loaded.filter((edge) => !misfits.has(edge)),
    [...others, ...misfits],
  );
}

/** The records of the live nodes, and the kept ones in their places among them. */
export function withKeptNodes(live: NodeRecord[]): NodeRecord[] {
  return merge(live, keptNodes, keptNodes.records);
}

/**
 * The records of the live edges with the kept ones. A kept edge rests while one of its nodes is deleted, and is back when
 * that is undone.
 */
export function withKeptEdges(edges: EdgeRecord[], present: readonly NodeRecord[]): EdgeRecord[] {
  const live = edgeExtras.size > 0 ? edges.map((edge) => ({ ...edge, ...edgeExtras.get(edge.id) })) : edges;
  if (!keptEdges.records.length) return live;
  const ids = new Set(present.map((record) => record.id));
  return merge(
    live,
    keptEdges,
    keptEdges.records.filter((edge) => ids.has(edge.from) && ids.has(edge.to)),
  );
}

function keep<Item extends { id: string }>(loaded: readonly Item[], records: Item[]): Kept<Item> {
  return { records, places: new Map(records.length ? loaded.map((record, place) => [record.id, place]) : []) };
}

/** Both lists are in the order of loading. What came onto the canvas since then follows after all of it. */
function merge<Item extends { id: string }>(live: Item[], { places }: Kept<Item>, kept: Item[]): Item[] {
  if (!kept.length) return live;
  const placeOf = (record: Item) => places.get(record.id) ?? Number.POSITIVE_INFINITY;
  const merged: Item[] = [];
  let next = 0;
  for (const record of live) {
    for (let other = kept[next]; other && placeOf(other) < placeOf(record); other = kept[++next]) merged.push(other);
    merged.push(record);
  }
  return [...merged, ...kept.slice(next)];
}
