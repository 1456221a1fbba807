/*
 * Makes project folders, canvas states and differences for tests, and works out plainly what a
 * difference makes of a state. `changed` deletes and upserts first and moves records afterwards,
 * so an order can also place a record that the same difference adds. The state passed in and its
 * lists stay as they were.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CanvasDiff, CanvasState, EdgeRecord, NodeRecord } from '../../../contract/canvas-state';
import type { OrderChange } from '../../../contract/record-order';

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
    edges: ordered(changedList<EdgeRecord>(state.edges, diff.edgeDeletes, diff.edgeUpserts), diff.edgeOrder),
    nodes: ordered(changedList<NodeRecord>(state.nodes, diff.nodeDeletes, diff.nodeUpserts), diff.nodeOrder),
  };
}

function ordered<Item extends { id: string }>(items: Item[], order: OrderChange = []): Item[] {
  return order.reduce((list, [before, ...ids]) => {
    const staying = list.filter(({ id }) => !ids.includes(id));
    // A `before` that is not among the staying items gives -1 + 1 = 0, the front. With a, b, c and
    // the entry ['a', 'c'], a and b stay, the place is 1, and the result is a, c, b.
    const place = staying.findIndex(({ id }) => id === before) + 1;
    return staying.toSpliced(place, 0, ...ids.flatMap((id) => list.filter((item) => item.id === id)));
  }, items);
}

function changedList<Item extends { id: string }>(items: Item[], deletes: string[], upserts: Item[]): Item[] {
  // Deletes come first: an id that is both deleted and upserted ends up at the end, not in its old
  // place.
  const result = items.filter(({ id }) => !deletes.includes(id));
  for (const item of upserts) {
    const place = result.findIndex(({ id }) => id === item.id);
    if (place < 0) result.push(item);
    else result[place] = item;
  }
  return result;
}
