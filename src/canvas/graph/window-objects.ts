/*
 * Offers the graph to code outside the modules, as one global object with the core's rules and as
 * members of the canvas. The canvas members translate between pointer coordinates and the world,
 * then leave the search to the edges and ports; a miss comes back as null, not undefined. Nothing
 * is reachable before the publishing function has run.
 */
import type { EdgeRecord } from '../../contract/canvas-state';
import { publish, publishOnCanvas } from '../../shell/publishing';
import { nodeById } from '../stage/node-list';
import { clientToWorld, shownView } from '../stage/view/view';
import {
  COLLAPSED_PORTS,
  canConnect,
  collapsedBoundaryEdges,
  collapsedInternalEdges,
  collapsedProxyEdges,
  collapsedRestoreEdges,
  getNodeDef,
  migrateCanvasState,
  NODE_DEFS,
  PORT,
  resolvePort,
  SCHEMA_VERSION,
} from './core';
import { edgeHitAtWorldPoint } from './edges/edges-on-canvas';
import { GraphStore } from './graph-store';
import { restoreGraphEdges } from './open-graph';
import { graphPortNearWorldPoint, graphPortPoint } from './ports/ports';

const OBJECTS = {
  VDGraphCore: Object.freeze({
    SCHEMA_VERSION,
    PORT,
    NODE_DEFS,
    GraphStore,
    getNodeDef,
    resolvePort,
    canConnect,
    COLLAPSED_PORTS,
    collapsedBoundaryEdges,
    collapsedInternalEdges,
    collapsedProxyEdges,
    collapsedRestoreEdges,
    migrateCanvasState,
  }),
};

const CANVAS_MEMBERS = {
  restoreEdgeRecords(records: readonly EdgeRecord[]): void {
    restoreGraphEdges(records);
  },
  edgeAtClientPoint(clientX: number, clientY: number) {
    const { x, y } = clientToWorld(clientX, clientY);
    return edgeHitAtWorldPoint(x, y)?.id ?? null;
  },
  graphPortAtClientPoint(clientX: number, clientY: number) {
    const { x, y } = clientToWorld(clientX, clientY);
    const port = graphPortNearWorldPoint(x, y);
    return port ? { nodeId: port.node.vdId, side: port.side } : null;
  },
  /** In pixels of the stage. */
  graphPortClientPoint(id: string, side: string) {
    const node = nodeById(id);
    if (!node) return null;
    // Whatever is not 'in' is taken for the output.
    const [port, view] = [graphPortPoint(node, side === 'in' ? 'in' : 'out'), shownView()];
    // With the view at x 100 and scale 0.5, a port at world x 300 gives 100 + 300 * 0.5 = 250.
    return { x: view.x + port.x * view.scale, y: view.y + port.y * view.scale };
  },
};

/**
 * The types are derived from the two objects above, so a member added there is declared here as
 * well.
 */
declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

export function publishGraph(): void {
  publish(OBJECTS);
  publishOnCanvas(CANVAS_MEMBERS);
}
