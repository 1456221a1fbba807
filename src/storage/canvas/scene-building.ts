import { migrateCanvasState } from '../../canvas/graph/core';
import { newGraphStore, restoreGraphEdges } from '../../canvas/graph/open-graph';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { clearScene } from '../../canvas/stage/clearing';
import { nodeKind } from '../../canvas/stage/node-kinds';
import { nodes, rebuildNodeIndex } from '../../canvas/stage/node-list';
import { restack } from '../../canvas/stage/stacking';
import { ensureStageSize } from '../../canvas/stage/stage';
import { setView } from '../../canvas/stage/view/view';
import type { CanvasState, NodeRecord } from '../../contract/canvas-state';
import { failureText, isRecord } from '../../contract/plain';
import { forgetState, takeSections } from './canvas-state';
import { keepEdges, keepNodes } from './kept-records';

/** Takes everything off the canvas that belongs to its state. */
export function clearCanvas(): void {
  clearScene();
  newGraphStore();
  forgetState();
}

/**
 * Puts a stored state on the emptied canvas. Pictures follow later. Answers false when the project has been left meanwhile.
 * The stored records stay as they are.
 */
export async function buildScene(stored: CanvasState, showing: AbortSignal): Promise<boolean> {
  const state = migrateCanvasState(stored);
  const { anchor, rooms, materials, currentRoom } = state;
  takeSections({ anchor, rooms, materials, currentRoom });
  ensureStageSize();
  setView(state.stage, 0);

  // A builder may change its record; what cannot be built is kept as it was stored.
  const records = state.nodes.filter(isRecord);
  const originals = stored.nodes.filter(isRecord);
  const unbuilt: NodeRecord[] = [];
  for (const [place, record] of records.entries()) {
    const building = build(record);
    // Most kinds are there at once, and a turn of the event loop for each of thousands would be felt.
    const node = building instanceof Promise ? await building : building;
    if (showing.aborted) {
      if (node) takeOff(node);
      return false;
    }
    if (!node) unbuilt.push({ ...originals[place], id: record.id, type: record.type });
  }
  keepNodes(records, unbuilt);
  restack();
  const edges = state.edges.filter(isRecord);
  keepEdges(edges, restoreGraphEdges(edges));
  return true;
}

/** Null for a kind that this version does not know, and for a record that it cannot use. */
function build(record: NodeRecord): CanvasNode | null | Promise<CanvasNode | null> {
  const unusable = (failure: unknown) => {
    console.warn(`[canvas] node ${record.id} (${record.type}) cannot be shown`, failureText(failure));
    return null;
  };
  try {
    const node = nodeKind(record.type)?.build(record, { deferMedia: true }) ?? null;
    return node instanceof Promise ? node.catch(unusable) : node;
  } catch (failure) {
    return unusable(failure);
  }
}

/** A node that has come too late stands on the canvas of another project. */
function takeOff(node: CanvasNode): void {
  const place = nodes.findIndex(({ sceneNode }) => sceneNode === node);
  if (place >= 0) nodes.splice(place, 1);
  rebuildNodeIndex();
  node.destroy();
}
