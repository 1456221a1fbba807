import type Konva from 'konva';
import { markEdges, markedEdges } from '../../graph/edges/edge-marks';
import { type EdgeHit, edgeHitAtWorldPoint } from '../../graph/edges/edges-on-canvas';
import { followConnections, graphStore } from '../../graph/open-graph';
import { graphPortNearWorldPoint } from '../../graph/ports/ports';
import { registerGesture } from '../../stage/input/input';
import { stage } from '../../stage/stage';
import { clientToWorld, followView, isPreview } from '../../stage/view/view';
import { offerToDisconnect, withdraw, withdrawSoon } from './disconnect-button';
import { disconnectSelectedEdges, selectEdges } from './edge-selection';

/** The pointer's last move over the stage; undefined while it is elsewhere. */
let last: Konva.KonvaEventObject<MouseEvent> | undefined;
let frame = 0;

/** The edge under the pointer stands out, and can be disconnected with one click. */
export function startEdgeHover(): void {
  stage().on('mousemove', (move) => {
    last = move;
    refreshSoon();
  });
  stage().on('mouseleave', () => {
    last = undefined;
    withdrawSoon();
  });
  // What lay under the pointer moves away from it.
  followView('preview', leaveEdge);
  followView('settled', refreshSoon);
  followConnections(refreshSoon);
  registerGesture({ cancel: leaveEdge });
}

/** However often the pointer moves, once a frame. */
function refreshSoon(): void {
  if (!frame) frame = requestAnimationFrame(refreshEdgeHover);
}

function refreshEdgeHover(): void {
  frame = 0;
  if (!last || isPreview()) return;
  const { evt, target } = last;
  // Whoever drags something means no edge.
  if (evt.buttons) {
    leaveEdge();
    return;
  }
  const { x, y } = clientToWorld(evt.clientX, evt.clientY);
  const port = graphPortNearWorldPoint(x, y);
  // Edges lie below the nodes: there, the press is for the node.
  const hit = port || target !== stage() ? null : edgeHitAtWorldPoint(x, y);
  stage().container().style.cursor = port ? 'crosshair' : hit ? 'pointer' : '';
  if (hit) enterEdge(hit);
  else if (port) leaveEdge();
  else if (markedEdges('hovered').size) withdrawSoon();
}

function enterEdge(hit: EdgeHit): void {
  const { id } = hit;
  if (!markedEdges('hovered').has(id)) markEdges('hovered', [id]);
  offerToDisconnect(hit, {
    disconnect() {
      if (!graphStore().edges.has(id)) return;
      selectEdges([id]);
      disconnectSelectedEdges();
    },
    ended: () => markEdges('hovered'),
  });
}

function leaveEdge(): void {
  if (markedEdges('hovered').size) withdraw();
}
