import type { CanvasNode } from '../../stage/canvas-node';
import { pushUndoCommand } from '../../stage/history/history';
import { nodeById } from '../../stage/node-list';
import { projectScope } from '../../stage/project-scope';
import { emptyHand, takeInHand } from '../../stage/scene/hand';
import { selection } from '../../stage/selection';

/** Where a node is and how large, apart from its own size. */
export interface GeometryRecord {
  id: string;
  x: number;
  y: number;
  scaleX: number;
  scaleY: number;
  rotation: number;
  /** Its own, at that time: a picture can get another shape while it is moved. */
  width: number;
}

/** The gesture in progress, with the moving nodes as they were when it began. */
let gesture: { before: GeometryRecord[]; showing: AbortSignal | undefined } | null = null;

export function captureNodeGeometry({ vdId: id, attrs }: CanvasNode): GeometryRecord {
  // Not through the getters: of thousands of nodes, that takes too long.
  const { x = 0, y = 0, scaleX = 1, scaleY = 1, rotation = 0, width = 0 }: Partial<GeometryRecord> = attrs;
  return { id, x, y, scaleX, scaleY, rotation, width };
}

/** Puts each node that is on the canvas where its record says; one that is of another width by now, around the same middle. */
export function applyGeometryRecords(records: readonly GeometryRecord[]): void {
  for (const { id, x, y, width, ...turned } of records) {
    const node = nodeById(id);
    if (!node) continue;
    const narrower = ((width - (node.attrs.width ?? 0)) / 2) * turned.scaleX;
    const angle = (turned.rotation * Math.PI) / 180;
    node.setAttrs({ ...turned, x: x + narrower * Math.cos(angle), y: y + narrower * Math.sin(angle) });
  }
}

/**
 * Makes one undo step of nodes that have moved; false, and no step, when none has. The caller ends the change. `moved` is
 * called whenever they have been put back, or there again.
 */
export function pushGeometryCommand(
  before: readonly GeometryRecord[],
  after: readonly GeometryRecord[],
  moved = () => {},
): boolean {
  if (before.every((record, place) => JSON.stringify(record) === JSON.stringify(after[place]))) return false;
  const put = (records: readonly GeometryRecord[]) => () => {
    applyGeometryRecords(records);
    moved();
  };
  pushUndoCommand({ undo: put(before), redo: put(after) });
  return true;
}

/** A gesture begins in which the scene graph itself scales the selected nodes. */
export function beginGeometryHistory(): void {
  if (gesture) return;
  gesture = { before: selection().map(captureNodeGeometry), showing: projectScope()?.showing };
  takeInHand(selection());
}

/** The gesture has ended: it is one undo step. Answers whether it has changed anything; the caller then ends the change. */
export function commitGeometryHistory(): boolean {
  if (!gesture) return false;
  const { before, showing } = gesture;
  gesture = null;
  emptyHand();
  // A project switch ends the gesture too, and the next project's history knows nothing of it.
  if (showing !== projectScope()?.showing) return false;
  return pushGeometryCommand(before, now(before));
}

/** The gesture is given up: every node goes back to where it was. */
export function revertGeometryHistory(): void {
  if (gesture) applyGeometryRecords(gesture.before);
}

/** The nodes of these records as they are now; one that has left the canvas has not moved. */
function now(records: readonly GeometryRecord[]): GeometryRecord[] {
  return records.map((record) => {
    const node = nodeById(record.id);
    return node ? captureNodeGeometry(node) : record;
  });
}
