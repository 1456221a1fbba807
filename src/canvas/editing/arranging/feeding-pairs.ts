import { grouped } from '../../../contract/grouped';
import { graphStore } from '../../graph/open-graph';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import { canvasNodes } from '../../stage/node-list';
import type { FeedingPair } from './dependency-layout';

/** One node that another one builds on. */
export interface Link {
  from: string;
  to: string;
  /** The input at which it ends; empty for what the other was only made from. */
  port: string;
}

/** All that connects nodes: the edges, and then what some were made from. */
export function allLinks(among: readonly CanvasNode[] = canvasNodes()): Link[] {
  const edges = [...graphStore().edges.values()].map(({ from, to, port }) => ({ from, to, port }));
  const made = among.flatMap((node) => sourcesOf(node).map((from) => ({ from, to: node.vdId, port: '' })));
  const ids = new Set(among.map(({ vdId }) => vdId));
  return [...edges, ...made].filter(({ from, to }) => from !== to && ids.has(from) && ids.has(to));
}

/** The pairs of nodes that these links connect, each of them once. */
export function pairsOf(links: readonly Link[]): FeedingPair[] {
  const pairs = new Map(links.map(({ from, to }): [string, FeedingPair] => [`${from} ${to}`, [from, to]]));
  return [...pairs.values()];
}

/** The links of each node, by its id. */
export function linksByNode(links: readonly Link[]): ReadonlyMap<string, readonly Link[]> {
  return grouped(links.flatMap((link) => [link.from, link.to].map((id) => [id, link] as const)));
}

/** A node and all that hangs together with it, the nearest first. */
export function networkOf(start: string, links: readonly Link[]): string[] {
  const byNode = linksByNode(links);
  const met = new Set([start]);
  // It grows while it is walked.
  for (const id of met) for (const { from, to } of byNode.get(id) ?? []) met.add(from === id ? to : from);
  return [...met];
}

function sourcesOf(node: CanvasNode): string[] {
  return [node.vdSourceId ?? '', ...(nodeKind(node.vdType)?.graph?.sources?.(node) ?? [])].filter(Boolean);
}
