import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { withoutDrawing } from '../../stage/scene/without-drawing';
import { layers } from '../../stage/stage';
import { fastVisualNodeRect } from '../../stage/view/boxes';
import type { Point } from '../../stage/view/view';
import { captureNodeGeometry, pushGeometryCommand } from '../history/geometry';

/** Puts nodes where an arrangement wants their upper left corners, as one undo step. `moved` follows an undo and a redo. */
export function moveNodes(
  nodes: readonly CanvasNode[],
  places: ReadonlyMap<string, Point>,
  message: string,
  moved?: () => void,
): void {
  const before = nodes.map(captureNodeGeometry);
  withoutDrawing(() => {
    for (const node of nodes) {
      const place = places.get(node.vdId);
      if (!place) continue;
      // A turned picture does not begin where its own origin is.
      const { x, y } = fastVisualNodeRect(node);
      const [across, down] = [place.x - x, place.y - y];
      // What is there already is not moved by what its fractions lose: that would be an undo step of its own.
      if (Math.hypot(across, down) > 0.01) node.position({ x: node.x() + across, y: node.y() + down });
    }
  });
  layers().main.batchDraw();
  const hasMoved = pushGeometryCommand(before, nodes.map(captureNodeGeometry), moved);
  // No panel shows where a node lies.
  afterMutation(hasMoved ? message : '已经排好，没有移动', []);
}
