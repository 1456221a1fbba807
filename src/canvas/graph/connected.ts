import type { CanvasNode } from '../stage/node-kinds';
import { nodeById } from '../stage/node-list';
import { graphStore } from './open-graph';

/** Where a node gets the picture that it works on. */
const MAIN_INPUTS = ['structure', 'image', 'source', 'images'];

/** The nodes that are connected to an input of a node, in the order in which they have been. */
export function graphInputNodesForPort(node: CanvasNode, port: string): CanvasNode[] {
  return connectedTo(node, [port]);
}

export function graphInputNodeForPort(node: CanvasNode, port: string): CanvasNode | undefined {
  return connectedTo(node, [port])[0];
}

/** The node whose picture a node works on. */
export function graphInputSource(node: CanvasNode): CanvasNode | undefined {
  return connectedTo(node, MAIN_INPUTS)[0];
}

/** The room that a node belongs to: without one of its own, that of the picture that it works on. */
export function roomWorkedIn(node: CanvasNode): string {
  return node.vdRoom || graphInputSource(node)?.vdRoom || '';
}

/** The nodes that work with what a node gives. */
export function fedBy({ vdId }: CanvasNode): CanvasNode[] {
  const { edges, outgoing } = graphStore();
  return [...(outgoing.get(vdId) ?? [])].flatMap((id) => nodeById(edges.get(id)?.to) ?? []);
}

function connectedTo({ vdId }: CanvasNode, ports: readonly string[]): CanvasNode[] {
  const { edges, incoming } = graphStore();
  return [...(incoming.get(vdId) ?? [])].flatMap((id) => {
    const edge = edges.get(id);
    return (edge && ports.includes(edge.port) && nodeById(edge.from)) || [];
  });
}
