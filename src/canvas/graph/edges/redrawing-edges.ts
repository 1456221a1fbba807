import type { CanvasNode } from '../../engine/node-kinds';
import { redrawParts } from '../../engine/scene/redrawing';
import type { Box } from '../../engine/view/boxes';
import { graphStore } from '../open-graph';
import { boxesAlong, hullOf } from './curves';
import { edgesOnCanvas } from './edges-on-canvas';

/** How far beside its curve an edge is drawn, with its arrow and its glow, in world units. */
export const AROUND_EDGE = 24;

/** Draws these edges anew, and what lies over them. */
export function redrawEdges(ids: readonly string[]): void {
  const { edges } = graphStore();
  const changed = edgesOnCanvas(ids.flatMap((id) => edges.get(id) ?? []));
  if (changed.length) redrawParts(changed.flatMap(({ curve }) => boxesAlong(curve, AROUND_EDGE)));
}

/** Where the edges of these nodes are drawn. */
export function boxesOfEdges(nodes: ReadonlySet<CanvasNode>): Box[] {
  const { edges, incoming, outgoing } = graphStore();
  const ids = [...nodes].flatMap(({ vdId }) => [...(incoming.get(vdId) ?? []), ...(outgoing.get(vdId) ?? [])]);
  const touching = edgesOnCanvas([...new Set(ids)].flatMap((id) => edges.get(id) ?? []));
  return touching.map(({ curve }) => hullOf(curve, AROUND_EDGE));
}
