import type { EdgeRecord } from '../../contract/canvas-state';
import { pushUndoCommand } from '../engine/history/history';
import { resetCanvasInputState } from '../engine/input/input';
import { type NodeEntry, nodeIndex, nodes, rebuildNodeIndex } from '../engine/node-list';
import { selection } from '../engine/selection';
import { layers } from '../engine/stage';
import { graphStore, restoreEdges, syncGraphStoreNodes } from '../graph/open-graph';
import { select } from './selection/selection';

/** Nodes that were taken off the canvas, with all that it needs to put them back. */
interface Removed {
  /** In the order of the node list, each with its place there. */
  places: { entry: NodeEntry; index: number }[];
  edges: EdgeRecord[];
}

/** Takes nodes off the canvas as one step that can be undone. */
export function deleteNodes(ids: readonly string[]): void {
  const { remove, restore } = removalOf(ids);
  remove();
  pushUndoCommand({ undo: restore, redo: remove });
}

/** Makes one undo step of nodes that have just been created. */
export function recordCreation(ids: readonly string[]): void {
  const { remove, restore } = removalOf(ids);
  pushUndoCommand({ undo: remove, redo: restore });
}

function removalOf(ids: readonly string[]): { remove(): void; restore(): void } {
  let removed: Removed | undefined;
  return {
    remove: () => {
      removed = takeOff(ids);
    },
    restore: () => removed && putBack(removed),
  };
}

function takeOff(ids: readonly string[]): Removed {
  // A node may be in the middle of a drag.
  resetCanvasInputState();
  const gone = new Set(ids);
  const places = nodes.map((entry, index) => ({ entry, index })).filter(({ entry }) => gone.has(entry.id));
  const edges = graphStore()
    .serialize()
    .filter((edge) => gone.has(edge.from) || gone.has(edge.to));

  select(selection().filter((node) => !gone.has(node.vdId)));
  for (const { entry, index } of places.toReversed()) {
    nodes.splice(index, 1);
    entry.sceneNode.remove();
  }
  rebuildNodeIndex();
  syncGraphStoreNodes();
  return { places, edges };
}

/**
 * The nodes return to their places in the list, and above all others on the canvas. A restored version may have
 * brought some of them back already.
 */
function putBack({ places, edges }: Removed): void {
  for (const { entry, index } of places.filter((place) => !nodeIndex.has(place.entry.id))) {
    nodes.splice(index, 0, entry);
    layers().main.add(entry.sceneNode);
  }
  rebuildNodeIndex();
  restoreEdges(edges);
}
