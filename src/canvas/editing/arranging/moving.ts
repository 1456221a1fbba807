import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { canvasNodes } from '../../stage/node-list';
import { withoutDrawing } from '../../stage/scene/without-drawing';
import { layers } from '../../stage/stage';
import { type Box, fastVisualNodeRect } from '../../stage/view/boxes';
import { comingBoxes } from '../../stage/view/free-place';
import type { Point } from '../../stage/view/view';
import { captureNodeGeometry, pushGeometryCommand } from '../history/geometry';

/** Where results will be that are still being made from these nodes: they are arranged like those that are there. */
export function comingResults(nodes: readonly CanvasNode[]) {
  const ids = new Set(nodes.map(({ vdId }) => vdId));
  return comingBoxes().flatMap(({ result, ...box }) => (result && ids.has(result.from) ? { ...box, ...result } : []));
}

/** What keeps its place while these nodes are arranged. */
export function othersThan(nodes: readonly CanvasNode[]): Box[] {
  const ids = new Set(nodes.map(({ vdId }) => vdId));
  const others = canvasNodes().filter((node) => !ids.has(node.vdId) && node.getStage());
  return [...others.map(fastVisualNodeRect), ...comingBoxes().filter(({ result }) => !ids.has(result?.from ?? ''))];
}

/**
 * Puts nodes where an arrangement wants their upper left corners, with the results that are to come from them, as one undo
 * step. `moved` follows an undo and a redo.
 */
export function moveNodes(
  nodes: readonly CanvasNode[],
  places: ReadonlyMap<string, Point>,
  message: string,
  moved?: () => void,
): void {
  const before = nodes.map(captureNodeGeometry);
  const coming = comingResults(nodes).filter(({ id }) => places.has(id));
  const moveComing = (isBack = false) => {
    for (const { id, moveTo, x, y } of coming) moveTo((!isBack && places.get(id)) || { x, y });
  };
  withoutDrawing(() => {
    for (const node of nodes) {
      const place = places.get(node.vdId);
      if (!place) continue;
      // A turned picture does not begin where its own origin is.
      const { x, y } = fastVisualNodeRect(node);
      node.position({ x: node.x() + place.x - x, y: node.y() + place.y - y });
    }
  });
  moveComing();
  layers().main.batchDraw();
  pushGeometryCommand(before, nodes.map(captureNodeGeometry), (isBack) => {
    moveComing(isBack);
    moved?.();
  });
  // No panel shows where a node lies.
  afterMutation(message, []);
}
