import { disconnect, reconnect, syncGraphStoreNodes } from '../../graph/open-graph';
import type { CanvasNode } from '../../stage/canvas-node';
import { type Taken, taken, withTaken } from '../../stage/history/taken-places';
import { type NodeEntry, nodes, rebuildNodeIndex } from '../../stage/node-list';
import {
  clearNodeReferences,
  type NodeReferences,
  nodeReferences,
  setNodeReferences,
} from '../../stage/node-references';
import { selection } from '../../stage/selection';
import { restack, stackOnLayer } from '../../stage/stacking';
import { layers } from '../../stage/stage';
import { shrinkOffCanvas } from '../../stage/textures/off-canvas';
import { updateSelStyles } from '../selection/outlines';
import { setSelection } from '../selection/selection';

/**
 * Nodes that were taken off the canvas alive, with all that it needs to put them back. One undo step holds them at a
 * time: the one that took them off last.
 */
interface DetachedNodes {
  entries: Taken<NodeEntry>[];
  edges: ReturnType<typeof disconnect>;
  /** What the canvas remembered of single nodes when they left. */
  references: NodeReferences;
}

interface Leaving {
  /** Edges between nodes that stay; the edges of the leaving ones go with them anyway. */
  edgeIds?: ReadonlySet<string>;
  /** What the style anchor and the rooms' references go back to where they point to a leaving node. */
  references?: NodeReferences;
  /** Something else stands for the nodes, and they are meant as before. */
  areMerged?: boolean;
}

/** Takes those of these nodes that are on the canvas off it, with their edges. */
function detachNodeEntries(ids: ReadonlySet<string>, { edgeIds, references, areMerged }: Leaving = {}): DetachedNodes {
  const entries = taken(nodes, ({ id }) => ids.has(id));
  const leaving = new Set(entries.map(({ item }) => item.sceneNode));
  const earlier = nodeReferences();
  if (!areMerged) clearNodeReferences(ids, references);
  const selected = selection();
  const staying = selected.filter((node) => !leaving.has(node));
  if (staying.length < selected.length) setSelection(staying, true);
  list(nodes.filter(({ sceneNode }) => !leaving.has(sceneNode)));
  takeOffLayer(leaving);
  shrinkOffCanvas([...leaving]);
  // Whoever is told of it finds only what stays.
  const edges = disconnect(({ id, from, to }) => ids.has(from) || ids.has(to) || !!edgeIds?.has(id));
  syncGraphStoreNodes();
  return { entries, edges, references: earlier };
}

/**
 * Puts detached nodes back into their places, in the list and over one another. A restored version may have brought
 * some of them back already.
 */
function attachNodeEntries({ entries, edges, references }: DetachedNodes): void {
  const index = rebuildNodeIndex();
  const back = entries.filter(({ item }) => !index.has(item.id));
  list(withTaken(nodes, back));
  const returned = back.map(({ item }) => item.sceneNode);
  layers().main.add(...returned);
  restack();
  reconnect(edges);
  setNodeReferences(references);
  // The theme can have changed while they were away.
  updateSelStyles(new Set(returned));
  disposeEntries({ entries });
}

/** Has one undo step take these nodes off the canvas and put them back, again and again. */
export function presenceOf(ids: ReadonlySet<string>, leaving?: Leaving) {
  let detached: DetachedNodes | null = null;
  return {
    takeOff: (): void => {
      detached = detachNodeEntries(ids, leaving);
    },
    putBack: (): void => {
      if (detached) attachNodeEntries(detached);
      detached = null;
    },
    dispose: (): void => {
      if (detached) disposeEntries(detached);
      detached = null;
    },
  };
}

/** Takes nodes off the canvas for good. */
export function discardNodes(ids: ReadonlySet<string>): void {
  disposeEntries(detachNodeEntries(ids));
}

/** Nobody will put these nodes back: those that are off the canvas are destroyed. */
function disposeEntries({ entries }: Pick<DetachedNodes, 'entries'>): void {
  for (const { item } of entries) if (!item.sceneNode.getStage()) item.sceneNode.destroy();
}

function list(entries: readonly NodeEntry[]): void {
  nodes.length = 0;
  for (const entry of entries) nodes.push(entry);
}

/** One by one, each node would number all the others anew when it leaves the layer. */
function takeOffLayer(leaving: Iterable<CanvasNode>): void {
  const gone = new Set<unknown>(leaving);
  stackOnLayer(layers().main.children.filter((child) => !gone.has(child)));
  for (const node of leaving) {
    node.parent = null;
    node.remove();
  }
}
