import type { EdgeRecord } from '../../contract/canvas-state';
import type { CanvasNode } from '../stage/canvas-node';
import { mergedInputs, presentNode } from '../stage/merged-nodes';
import { nodeKind } from '../stage/node-kinds';
import { nodeById } from '../stage/node-list';
import { picturesGiven } from './given-pictures';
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

/** The edges that end at a node, as if nothing were merged: where a card stands for its members, theirs. */
export function edgesInto({ vdId }: CanvasNode): Readonly<EdgeRecord>[] {
  if (!nodeById(vdId)) return mergedInputs(vdId);
  const { edges, incoming } = graphStore();
  return [...(incoming.get(vdId) ?? [])].flatMap((id) => {
    const edge = edges.get(id);
    return edge ? seenAs(edge) : [];
  });
}

/** The nodes that are connected to an input in this way, in the order in which they have been. */
export function sourcesAt(node: CanvasNode, port: string): CanvasNode[] {
  const sources = edgesInto(node).flatMap((edge) => (edge.port === port && presentNode(edge.from)) || []);
  return [...new Set(sources)];
}

/** The nodes that a single edge comes from, as they are connected. */
export function sourcesOf(edge: Readonly<EdgeRecord>): CanvasNode[] {
  return seenAs(edge).flatMap(({ from }) => presentNode(from) ?? []);
}

function seenAs(edge: Readonly<EdgeRecord>): readonly Readonly<EdgeRecord>[] {
  const source = nodeById(edge.from);
  const behind = (source && nodeKind(source.vdType)?.graph?.seenFor?.(source, edge)) ?? [];
  return behind.length > 0 ? behind : [edge];
}

/** The pictures at an input of a node, each once. */
export function picturesAt(node: CanvasNode, port: string): CanvasNode[] {
  return [...new Set(sourcesAt(node, port).flatMap(picturesGiven))];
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
