import { resetCanvasInputState } from '../canvas/engine/input/input';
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
import { importFromDialog } from '../canvas/nodes/import/import';
import type { ProjectRecord } from '../contract/projects';
import { logBoot } from '../shell/boot-log';
import { setCanvasDrawer } from '../shell/chrome/drawers';
import { runtimeHud } from '../shell/diagnostics/runtime-hud';
import { decorateMenu, hydrateStatic, svg } from '../shell/icons';
import { runtimeStats } from '../shell/runtime-stats';
import { prefetchProjectState } from '../storage/canvas/loading';
import { forgetProjectState } from '../storage/canvas/project-cache';
import { saveCanvasNow } from '../storage/canvas/saving';
import { openExportDialog } from '../storage/export/export-dialog';
import { exportPNG } from '../storage/export/run-export';
import { createProject, openGuideProject } from '../storage/projects';
import { flushProjectStateForSwitch } from '../storage/projects/letting-go';
import { restoreFromVersion } from '../storage/versions/restore-version';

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
  restoreFromVersion,
  resetInteractionState: resetCanvasInputState,
  exportPNG,
  openExportDialog,
  getRuntimeStats: runtimeStats,
};

/** Puts on the window what tools outside the house's own code look for there. */
export function publishWindowObjects(): void {
  Object.assign(window, {
    VDIcon,
    VDProjectState,
    VDGraphCore,
    VDCanvas,
    VDRuntimeDiagnostics: runtimeHud,
    VD_createProject: createProject,
    VD_doImport: importFromDialog,
    VD_openGuideProject: openGuideProject,
    VD_setCanvasDrawer: setCanvasDrawer,
    __logBoot: logBoot,
  });
}
