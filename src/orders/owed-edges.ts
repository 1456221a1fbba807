import { graphStore, restoreGraphEdges } from '../canvas/graph/open-graph';
import { followMutations } from '../canvas/stage/after-mutation';
import { type ProjectScope, projectScope } from '../canvas/stage/project-scope';
import type { EdgeRecord } from '../contract/canvas-state';

/** Edges to results that came while their generator was not on the canvas: deleted, or merged into a card. */
const owed = new Map<ProjectScope, EdgeRecord[]>();

/** When the generator is there again, so are they. */
export function startOwedEdges(): void {
  followMutations('graph', () => {
    const scope = projectScope();
    const edges = (scope && owed.get(scope)) ?? [];
    if (scope && edges.length) owed.set(scope, restoreGraphEdges(edges));
  });
}

export function oweEdge(scope: ProjectScope, edge: EdgeRecord): void {
  if (!graphStore().edges.has(edge.id)) owed.set(scope, [...(owed.get(scope) ?? []), edge]);
}
