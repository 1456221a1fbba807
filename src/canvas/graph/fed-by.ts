import type { CanvasNode } from '../stage/node-kinds';
import { nodeById } from '../stage/node-list';
import { graphStore } from './open-graph';

/** The nodes that work with what a node gives. */
export function fedBy({ vdId }: CanvasNode): CanvasNode[] {
  const { edges, outgoing } = graphStore();
  return [...(outgoing.get(vdId) ?? [])].flatMap((id) => nodeById(edges.get(id)?.to) ?? []);
}
