/*
 * Gathers functions from the canvas, storage, shell and providers into a few plain objects and
 * puts them on the window under fixed names. Most entries hand a function on as it is; the others
 * are thin wrappers that look a node up by its id, fill in a default or narrow the arguments.
 * Nothing reaches the window on import: publishWindowObjects has to be called first. The objects
 * keep no state of their own, so what they answer comes from the modules behind them at the time
 * of the call.
 */
import { resetCanvasInputState } from '../canvas/engine/input/input';
import { createImageRuntime } from '../canvas/engine/media/image-runtime';
import {
  chatPreviewDataURL,
  type MediaOutputOptions,
  mediaOutputDataURL,
  readMediaOriginal,
} from '../canvas/engine/media/outputs';
import { mediaNodeTransform } from '../canvas/engine/media/sources';
import type { CanvasNode, LodQuality } from '../canvas/engine/node-kinds';
import { nodeById } from '../canvas/engine/node-list';
import { projectScope } from '../canvas/engine/project-scope';
import { sceneStats, setForceVisible, syncScene } from '../canvas/engine/scene/scene-runtime';
import { applyNodeQuality } from '../canvas/engine/textures/applying';
import { fastVisualNodeRect, rectIntersects } from '../canvas/engine/view/boxes';
import { fitToNodes, fitView } from '../canvas/engine/view/fitting';
import { setZoom } from '../canvas/engine/view/view';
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
import { arrangeSelected, autoLayoutGraph } from '../canvas/nodes/arranging/arrange';
import { feedFromOutside } from '../canvas/nodes/connecting/file-input';
import { captureSelectionTemplate, instantiateNodeRecord, instantiateTemplate } from '../canvas/nodes/copies/templates';
import { disconnectSelectedEdges, selectEdges } from '../canvas/nodes/edges/edge-selection';
import { addImageFromDataURL } from '../canvas/nodes/image/add-from-data-url';
import { saveProjectImageDataURL } from '../canvas/nodes/image/store-image';
import { importDataURLs, importFromDialog } from '../canvas/nodes/import/import';
import { modelUsage } from '../canvas/nodes/model-usage';
import { addNoteAtCenter, addTextResultNode } from '../canvas/nodes/note/add-note';
import {
  hasSelectedMediaForAsset,
  mediaInfoOf,
  selectedMediaId,
  selectedMediaInfo,
  selectedMediaInfoFull,
} from '../canvas/nodes/selection/selected-media';
import { selectNodeById } from '../canvas/nodes/selection/selection';
import type { NodeRecord } from '../contract/canvas-state';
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
import { VDModelTuning, VDProviders, VDReferenceAnalysis } from './engine-objects';

const VDIcon = { svg, hydrateStatic, decorateMenu };

/**
 * Both ask for the scope anew on each call, so a caller that keeps this object still sees a later
 * change of project.
 */
const VDProjectState = {
  hasProject: (): boolean => projectScope() !== null,
  // Without an open project this gives null, not undefined.
  getCurrent: (): ProjectRecord | null => projectScope()?.project ?? null,
};

/**
 * The freeze is shallow: entries cannot be replaced or added, but it does not itself freeze what
 * they refer to, such as NODE_DEFS.
 */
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

const VDImageRuntime = { create: createImageRuntime };

const VDSceneRuntime = { sync: syncScene, stats: sceneStats, setForceVisible, rectIntersects };

const VDCanvas = {
  // Wrapped so that a caller's own arguments, such as a click event, do not end up as save
  // options.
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
  // A plain number is accepted in place of the options. Whatever nodeById gives is passed on
  // unchecked here, so an unknown id is for mediaOutputDataURL to deal with.
  getMediaOutputDataURL: (id: string, options?: MediaOutputOptions | number) =>
    mediaOutputDataURL(nodeById(id), options),
  // Unpacks the options into positional arguments. The empty default lets a caller give the id
  // alone; all three values are then undefined.
  getChatPreviewDataURL: (id: string, { resultIndex, maxEdge, quality }: MediaOutputOptions = {}) =>
    chatPreviewDataURL(nodeById(id), resultIndex, maxEdge, quality),
  getMediaOriginalDataURL: (id: string, resultIndex?: number) => readMediaOriginal(nodeById(id), resultIndex),
  // An unknown id gives null, since mediaNodeTransform is only called with a node.
  getMediaTransformState: (id: string) => {
    const node = nodeById(id);
    return node ? mediaNodeTransform(node) : null;
  },
  // Resolves once the quality has been applied. For an unknown id it resolves without doing
  // anything, so success does not prove that the node exists.
  hydrateNodeById: async (id: string, quality: LodQuality = 'full') => {
    const node = nodeById(id);
    if (node) await applyNodeQuality(node, quality);
  },
  setZoom,
  fitView,
  fitToNodes,
  importDataURLs,
  captureSelectionTemplate,
  instantiateTemplate,
  // Passes on the record alone; further arguments from a caller are dropped.
  instantiateNodeRecord: (record: NodeRecord) => instantiateNodeRecord(record),
  saveProjectImageDataURL,
  // Gives false for an unknown id, otherwise what feedFromOutside answers. The default label is
  // used only when none is given; an empty one is kept.
  attachImageToNode: async (id: string, dataURL: string, label = '拖入图片') => {
    const node = nodeById(id);
    return !!node && feedFromOutside(node, dataURL, label);
  },
  // selectEdges takes a list, so the single id is wrapped in one.
  selectEdgeById: (id: string) => selectEdges([id]),
  disconnectSelectedEdge: disconnectSelectedEdges,
  // Takes the node itself, not its id. Each side is rounded separately to whole units: 240.4 by
  // 99.5 becomes 240 by 100.
  nodeLayoutSize: (node: CanvasNode) => {
    const { width, height } = fastVisualNodeRect(node);
    return { w: Math.round(width), h: Math.round(height) };
  },
  arrangeSelected,
  autoLayoutGraph,
  addNoteAtCenter,
  addTextResultNode,
  selectNodeById,
  selectedMediaId,
  hasSelectedMediaForAsset,
  selectedMediaInfo,
  selectedMediaInfoFull,
  mediaInfoOf,
  addImageFromDataURL,
  getModelUsage: modelUsage,
};

/**
 * The keys are the very names that appear on the window, so renaming one breaks whoever looks it
 * up there.
 */
const OBJECTS = {
  VDIcon,
  VDModelTuning,
  VDProviders,
  VDReferenceAnalysis,
  VDProjectState,
  VDGraphCore,
  VDCanvas,
  VDImageRuntime,
  VDSceneRuntime,
  VDRuntimeDiagnostics: runtimeHud,
  VD_createProject: createProject,
  VD_doImport: importFromDialog,
  VD_openGuideProject: openGuideProject,
  VD_setCanvasDrawer: setCanvasDrawer,
  __logBoot: logBoot,
};

/**
 * Derived from the object itself, so a new entry shows up in the type without a second list to
 * maintain.
 */
export type WindowObjects = typeof OBJECTS;

/** Puts on the window what tools outside the house's own code look for there. */
export function publishWindowObjects(): void {
  // Overwrites properties of the same name on the window. Calling it again assigns the same
  // objects once more.
  Object.assign(window, OBJECTS);
}
