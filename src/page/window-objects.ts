import { resetCanvasInputState } from '../canvas/engine/input';
import { projectScope } from '../canvas/engine/project-scope';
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
} from '../canvas/graph/core';
import { GraphStore } from '../canvas/graph/graph-store';
import type { ProjectRecord } from '../contract/projects';
import { logBoot } from '../shell/boot-log';
import { decorateMenu, hydrateStatic, svg } from '../shell/icons';
import { forgetProjectState } from '../storage/project-cache';
import { createProject } from '../storage/projects';
import { saveCanvasNow } from '../storage/saving';
import { flushProjectStateForSwitch, prefetchProjectState } from '../storage/switching';

const VDIcon = { svg, hydrateStatic, decorateMenu };

const VDProjectState = {
  hasProject: (): boolean => projectScope() !== null,
  getCurrent: (): ProjectRecord | null => projectScope()?.project ?? null,
};

const VDGraphCore = Object.freeze({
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
});

const VDCanvas = {
  saveNow: () => saveCanvasNow({ toast: true }),
  saveFullNow: () => saveCanvasNow({ toast: true, full: true }),
  saveForProjectSwitch: flushProjectStateForSwitch,
  prefetchProject: prefetchProjectState,
  forgetProject: forgetProjectState,
  resetInteractionState: resetCanvasInputState,
};

/** Puts on the window what tools outside the house's own code look for there. */
export function publishWindowObjects(): void {
  Object.assign(window, {
    VDIcon,
    VDProjectState,
    VDGraphCore,
    VDCanvas,
    VD_createProject: createProject,
    __logBoot: logBoot,
  });
}
