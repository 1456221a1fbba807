import type { EdgeRecord } from '../../contract/canvas-state';
import type { CanvasNode } from '../stage/canvas-node';

/** Something stands on the canvas in the place of other nodes, and is connected as these were. */
interface StandIn {
  /** The node that stands for the one of this id. */
  holder(id: string): CanvasNode | undefined;
  /** Takes the edges that end at these nodes, and answers those that are seen meanwhile. */
  keep(edges: readonly EdgeRecord[]): EdgeRecord[];
  /** These edges were cut, or have given way: those in whose place they were seen do not come back. The answer takes that back. */
  forget(edges: readonly EdgeRecord[]): () => void;
}

const standIns: StandIn[] = [];

export function registerAbsentEnds(standIn: StandIn): void {
  standIns.push(standIn);
}

/** What stands on the canvas in the place of a node; undefined where nothing does. */
export function standInFor(id: string): CanvasNode | undefined {
  for (const { holder } of standIns) {
    const node = holder(id);
    if (node) return node;
  }
  return undefined;
}

/** New edges, with those that are seen in the place of edges to nodes that are not on the canvas now. */
export function withAbsentEnds(edges: readonly EdgeRecord[]): EdgeRecord[] {
  return [...edges, ...standIns.flatMap(({ keep }) => keep(edges))];
}

/** Edges are cut for good, whatever they were seen for. The answer takes that back. */
export function forgetAbsentEnds(edges: readonly EdgeRecord[]): () => void {
  const takeBack = standIns.map(({ forget }) => forget(edges));
  return () => {
    for (const each of takeBack) each();
  };
}
