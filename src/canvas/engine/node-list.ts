import type { CanvasNode } from './node-kinds';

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

export function rebuildNodeIndex(): ReadonlyMap<string, NodeEntry> {
  const index = new Map<string, NodeEntry>();
  for (const entry of nodes) if (entry.id) index.set(entry.id, entry);
  nodeIndex = index;
  return index;
}
