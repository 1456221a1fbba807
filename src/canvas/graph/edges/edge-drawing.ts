import Konva from 'konva';
import { nodesInHand } from '../../stage/scene/hand';
import { isBeingDrawn } from '../../stage/scene/layer-drawing';
import { drawnChanges } from '../../stage/scene/redrawing';
import { registerDrawnAlong } from '../../stage/scene/redrawing-nodes';
import { followSelection } from '../../stage/selection';
import { addOccasional, layers } from '../../stage/stage';
import { followLearnedSizes } from '../../stage/textures/applying';
import { grownBox } from '../../stage/view/boxes';
import { followView, zoom } from '../../stage/view/view';
import { followConnections, graphStore } from '../open-graph';
import { edgeLooks, focusedNode, isEdgeRunning, isInHand } from './edge-looks';
import { edgesOnCanvas, type LineOnCanvas } from './edges-on-canvas';
import { drawLines, type LineLook } from './line-drawing';
import { linesGloballyHidden } from './line-visibility';
import { linksOnCanvas } from './links-on-canvas';
import { aroundEdge, boxesOfLines } from './redrawing-edges';
import type { Route } from './routes';

/**
 * Draws the edges below the nodes. Those of nodes in the user's hand follow it on the layer of drags, and those along which
 * something flows have another one, so that the nodes' own is not drawn anew meanwhile.
 */
export function startEdgeDrawing(): void {
  const { main, drag } = layers();
  const below = shapeOf('vd-edge-batch', restingEdges());
  main.add(below);
  below.moveToBottom();
  registerDrawnAlong(boxesOfLines);
  followConnections(() => main.batchDraw());

  const dragged = shapeOf('vd-drag-edges', () => linesOnCanvas().filter(isInHand));
  const isHeld = () => nodesInHand().size > 0;
  addOccasional(drag, dragged, isHeld);
  followView('frame', () => {
    // Once more when the hand is empty: they are back among the others.
    if (isHeld() || dragged.visible()) drag.draw();
  });

  let focus = focusedNode();
  followSelection(() => {
    if (focus !== focusedNode() && graphStore().edges.size) main.batchDraw();
    focus = focusedNode();
  });
}

/** To look for thousands takes longer than to draw those that a pan brings into view. */
function restingEdges(): () => LineOnCanvas[] {
  let edges: LineOnCanvas[] = [];
  let known = -1;
  followLearnedSizes(() => {
    known = -1;
  });
  return () => {
    if (known === drawnChanges()) return edges;
    known = drawnChanges();
    const around = aroundEdge();
    edges = linesOnCanvas()
      .filter((edge) => !isInHand(edge) && !isEdgeRunning(edge))
      .map((edge) => ({ ...edge, box: grownBox(edge.box, around) }));
    return edges;
  };
}

function shapeOf(name: string, lines: () => LineOnCanvas[]): Konva.Shape {
  return new Konva.Shape({
    name,
    listening: false,
    sceneFunc({ _context: pen }) {
      if (linesGloballyHidden()) return;
      const [look, scale] = [edgeLooks(), zoom()];
      const alike = new Map<LineLook, Route[]>();
      for (const line of lines()) {
        if (!isBeingDrawn(line.box)) continue;
        const shared = look(line);
        const routes = alike.get(shared) ?? [];
        routes.push(line.route);
        alike.set(shared, routes);
      }
      // What stands out lies over the others.
      const inOrder = [...alike].sort(([one], [other]) => one.opacity - other.opacity);
      for (const [shared, routes] of inOrder) drawLines(pen, routes, shared, scale);
    },
  });
}

function linesOnCanvas(): LineOnCanvas[] {
  return [...linksOnCanvas(), ...edgesOnCanvas()];
}
