import type { EdgeRecord } from '../../contract/canvas-state';

type Keep = (edges: readonly EdgeRecord[]) => EdgeRecord[];

const keepers: Keep[] = [];

/**
 * Something stands on the canvas in the place of other nodes: `keep` takes the edges that end at these, and answers those
 * that are seen meanwhile.
 */
export function registerAbsentEnds(keep: Keep): void {
  keepers.push(keep);
}

/** New edges, with those that are seen in the place of edges to nodes that are not on the canvas now. */
export function withAbsentEnds(edges: readonly EdgeRecord[]): EdgeRecord[] {
  return [...edges, ...keepers.flatMap((keep) => keep(edges))];
}
