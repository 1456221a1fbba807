import Konva from 'konva';
import { nodesInHand } from '../../engine/scene/hand';
import { isBeingDrawn } from '../../engine/scene/layer-drawing';
import { drawnChanges } from '../../engine/scene/redrawing';
import { registerDrawnAlong } from '../../engine/scene/redrawing-nodes';
import { followSelection } from '../../engine/selection';
import { layers } from '../../engine/stage';
import { grownBox } from '../../engine/view/boxes';
import { followView, zoom } from '../../engine/view/view';
import { followConnections, graphStore } from '../open-graph';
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
  const below = shapeOf('vd-edge-batch', restingEdges());
  main.add(below);
  below.moveToBottom();
  registerDrawnAlong(boxesOfEdges);
  followConnections(() => main.batchDraw());

  const dragged = shapeOf('vd-drag-edges', () => edgesOnCanvas().filter(isInHand));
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

/** To look for thousands takes longer than to draw those that a pan brings into view. */
function restingEdges(): () => EdgeOnCanvas[] {
  let edges: EdgeOnCanvas[] = [];
  let known = -1;
  return () => {
    if (known === drawnChanges()) return edges;
    known = drawnChanges();
    const around = aroundEdge();
    edges = edgesOnCanvas()
      .filter((edge) => !isInHand(edge))
      .map((edge) => ({ ...edge, box: grownBox(edge.box, around) }));
    return edges;
  };
}

function shapeOf(name: string, lines: () => EdgeOnCanvas[]): Konva.Shape {
  return new Konva.Shape({
    name,
    listening: false,
    sceneFunc({ _context: pen }) {
      if (linesGloballyHidden()) return;
      const [look, scale] = [edgeLooks(), zoom()];
      for (const line of lines()) if (isBeingDrawn(line.box)) drawLine(pen, line.curve, look(line), scale);
    },
  });
}

function isInHand({ from, to }: EdgeOnCanvas): boolean {
  return nodesInHand().has(from) || nodesInHand().has(to);
}
