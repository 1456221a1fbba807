import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CanvasDiff, CanvasState, EdgeRecord, NodeRecord } from '../../../contract/canvas-state';

/** For tests: a new project folder with nothing in it but its project file. */
export function newProjectFolder(id = 'project-1'): string {
  const projectPath = mkdtempSync(join(tmpdir(), 'canvas-'));
  writeFileSync(join(projectPath, 'project.vd'), JSON.stringify({ version: 1, id, name: '样板间' }));
  return projectPath;
}

export function canvasOf(...nodes: NodeRecord[]): CanvasState {
  return { version: 3, rooms: {}, materials: {}, stage: { x: 0, y: 0, scale: 1 }, edges: [], nodes };
}

export function card(id: string, x = 0): NodeRecord {
  return { id, type: 'image', x };
}

export function change(diff: Partial<CanvasDiff>): CanvasDiff {
  return { nodeUpserts: [], nodeDeletes: [], edgeUpserts: [], edgeDeletes: [], meta: {}, ...diff };
}

/** What a change makes of a state, told in the plainest way: the measure for the quick one. */
export function changed(state: CanvasState, diff: CanvasDiff): CanvasState {
  return {
    ...state,
    ...diff.meta,
    edges: changedList<EdgeRecord>(state.edges, diff.edgeDeletes, diff.edgeUpserts),
    nodes: changedList<NodeRecord>(state.nodes, diff.nodeDeletes, diff.nodeUpserts),
  };
}

function changedList<Item extends { id: string }>(items: Item[], deletes: string[], upserts: Item[]): Item[] {
  const result = items.filter(({ id }) => !deletes.includes(id));
  for (const item of upserts) {
    const place = result.findIndex(({ id }) => id === item.id);
    if (place < 0) result.push(item);
    else result[place] = item;
  }
  return result;
}
