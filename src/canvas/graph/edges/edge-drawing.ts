import Konva from 'konva';
import { nodesInHand } from '../../engine/scene/hand';
import { isBeingDrawn } from '../../engine/scene/layer-drawing';
import { registerDrawnAlong } from '../../engine/scene/redrawing-nodes';
import { followSelection } from '../../engine/selection';
import { layers } from '../../engine/stage';
import { followView, zoom } from '../../engine/view/view';
import { followConnections, graphStore } from '../open-graph';
import { hullOf } from './curves';
import { edgeLooks, focusedNode } from './edge-looks';
import { type EdgeOnCanvas, edgesOnCanvas } from './edges-on-canvas';
import { drawLine } from './line-drawing';
import { linesGloballyHidden } from './line-visibility';
import { aroundEdge, boxesOfEdges } from './redrawing-edges';

/**
 * Draws all edges below the nodes. Those of nodes in the user's hand follow it on the layer of drags, so that the nodes'
 * own is not drawn anew meanwhile.
 */
export function startEdgeDrawing(): void {
  const { main, drag } = layers();
  const resting = shapeOf('vd-edge-batch', (line) => !isInHand(line));
  main.add(resting);
  resting.moveToBottom();
  registerDrawnAlong(boxesOfEdges);
  followConnections(() => main.batchDraw());

  const dragged = shapeOf('vd-drag-edges', isInHand);
  drag.add(dragged);
  let isShown = false;
  followView('frame', () => {
    // Once more when the hand is empty: they are back among the others.
    if (isShown || nodesInHand().size) drag.draw();
    isShown = nodesInHand().size > 0;
  });

  let focus = focusedNode();
  followSelection(() => {
    if (focus !== focusedNode() && graphStore().edges.size) main.batchDraw();
    focus = focusedNode();
  });
}

function shapeOf(name: string, isDrawn: (line: EdgeOnCanvas) => boolean): Konva.Shape {
  return new Konva.Shape({
    name,
    listening: false,
    sceneFunc({ _context: pen }) {
      if (linesGloballyHidden()) return;
      const [look, scale, around] = [edgeLooks(), zoom(), aroundEdge()];
      for (const line of edgesOnCanvas()) {
        if (isDrawn(line) && isBeingDrawn(hullOf(line.curve, around))) drawLine(pen, line.curve, look(line), scale);
      }
    },
  });
}

function isInHand({ from, to }: EdgeOnCanvas): boolean {
  return nodesInHand().has(from) || nodesInHand().has(to);
}
