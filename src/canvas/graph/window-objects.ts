import { publish } from '../../shell/publishing';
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
import { GraphStore } from './graph-store';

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

declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
}

export function publishGraph(): void {
  publish(OBJECTS);
}
