import type { CanvasNode } from './canvas-node';

/** One node of the open canvas. */
export interface NodeEntry {
  id: string;
  type: string;
  sceneNode: CanvasNode;
  /** The stored picture's file name; image entries only. */
  src?: string;
}

/** The open canvas's nodes in the order of their creation, which is not the drawing order. */
export const nodes: NodeEntry[] = [];

/** The entries of `nodes` by id; replaced as a whole, never patched. */
export let nodeIndex: ReadonlyMap<string, NodeEntry> = new Map();

/** The entries that the index was made from. */
let indexed: readonly NodeEntry[] = [];

/** Most changes leave the list as it is, and so the index: making one of thousands costs more than such a change. */
export function rebuildNodeIndex(): ReadonlyMap<string, NodeEntry> {
  if (nodes.length === indexed.length && nodes.every((entry, place) => entry === indexed[place])) return nodeIndex;
  const index = new Map<string, NodeEntry>();
  for (const entry of nodes) if (entry.id) index.set(entry.id, entry);
  nodeIndex = index;
  indexed = [...nodes];
  return index;
}

/** The open canvas's node of that id; undefined once it is gone. */
export function nodeById(id: string | null | undefined): CanvasNode | undefined {
  return nodeIndex.get(id ?? '')?.sceneNode;
}

/** A node as the canvas has it now: it can have been made anew. Once it has gone, that is what it was. */
export function nodeNow<Live extends CanvasNode>(node: Live): Live {
  const now = nodeById(node.vdId);
  return now?.vdType === node.vdType ? (now as Live) : node;
}

/** All nodes of the open canvas, in the order of `nodes`. */
export function canvasNodes(): CanvasNode[] {
  return nodes.map(({ sceneNode }) => sceneNode);
}
