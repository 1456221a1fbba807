/*
 * Gathers the stage's functions into two tables and hands them to the publishing functions, one
 * for objects of the window and one for members of the canvas. Most entries that concern a node
 * take its id and look it up anew at each call, so callers need not hold on to nodes. The global
 * interfaces are derived from the tables, which keeps the types in step with what is published.
 */
import type { ProjectRecord } from '../../contract/projects';
import { publish, publishOnCanvas } from '../../shell/publishing';
import type { CanvasNode, LodQuality } from './canvas-node';
import { gesturesInProgress, resetCanvasInputState } from './input/input';
import { createImageRuntime } from './media/image-runtime';
import { chatPreviewDataURL, type MediaOutputOptions, mediaOutputDataURL, readMediaOriginal } from './media/outputs';
import { mediaNodeTransform } from './media/sources';
import { canvasNodes, nodeById } from './node-list';
import { projectScope } from './project-scope';
import { say } from './say';
import { sceneStats, setForceVisible, syncScene } from './scene/scene-runtime';
import { selection } from './selection';
import { wrap } from './stage';
import { applyNodeQuality } from './textures/applying';
import { fastVisualNodeRect, rectIntersects, visualNodeRect } from './view/boxes';
import { fitToNodes, fitView } from './view/fitting';
import { clientToWorld, setZoom, shownView } from './view/view';

const OBJECTS = {
  VDProjectState: {
    hasProject: (): boolean => projectScope() !== null,
    getCurrent: (): ProjectRecord | null => projectScope()?.project ?? null,
  },
  VDImageRuntime: { create: createImageRuntime },
  VDSceneRuntime: { sync: syncScene, stats: sceneStats, setForceVisible, rectIntersects },
};

const CANVAS_MEMBERS = {
  // Stricter than `hasProject`: a project whose path is empty counts there, but not here.
  hasOpenProject: () => !!projectScope()?.project.path,
  toast: say,
  getInteractionState: gesturesInProgress,
  resetInteractionState: resetCanvasInputState,
  getSelectionIds: () => selection().map(({ vdId }) => vdId),
  // A missing node becomes null here, never undefined.
  getNodeById: (id: string) => nodeById(id) ?? null,
  __debugNodeById: (id: string) => nodeById(id) ?? null,
  guideContentNodeCount: () => canvasNodes().length,
  getMediaOutputDataURL: (id: string, options?: MediaOutputOptions | number) =>
    mediaOutputDataURL(nodeById(id), options),
  getChatPreviewDataURL: (id: string, { resultIndex, maxEdge, quality }: MediaOutputOptions = {}) =>
    chatPreviewDataURL(nodeById(id), resultIndex, maxEdge, quality),
  getMediaOriginalDataURL: (id: string, resultIndex?: number) => readMediaOriginal(nodeById(id), resultIndex),
  getMediaTransformState: (id: string) => {
    const node = nodeById(id);
    return node ? mediaNodeTransform(node) : null;
  },
  // Resolves once the quality has been applied; for an unknown id it resolves without doing
  // anything.
  hydrateNodeById: async (id: string, quality: LodQuality = 'full') => {
    const node = nodeById(id);
    if (node) await applyNodeQuality(node, quality);
  },
  clientToWorld,
  /** In pixels of the window. */
  nodeClientRect: (id: string) => {
    const node = nodeById(id);
    if (!node) return null;
    // Goes by the view that the user sees, so the result is right in the middle of a pan, too.
    // With the canvas area at 200, a view offset of 50 and zoom 0.5, a box at 100 that is 80 wide
    // comes to x = 200 + 50 + 50 = 300, width 40.
    const [box, view, { left, top }] = [visualNodeRect(node), shownView(), wrap().getBoundingClientRect()];
    const [x, y] = [left + view.x + box.x * view.scale, top + view.y + box.y * view.scale];
    return { x, y, width: box.width * view.scale, height: box.height * view.scale };
  },
  setZoom,
  fitView,
  fitToNodes,
  // Takes the node itself, not an id, and leaves the zoom out: the size is in world units, rounded
  // to whole numbers.
  nodeLayoutSize: (node: CanvasNode) => {
    const { width, height } = fastVisualNodeRect(node);
    return { w: Math.round(width), h: Math.round(height) };
  },
};

declare global {
  interface WindowObjects extends Readonly<typeof OBJECTS> {}
  interface CanvasMembers extends Readonly<typeof CANVAS_MEMBERS> {}
}

/**
 * Importing the file only builds the tables; they are handed over when this is called.
 */
export function publishStage(): void {
  publish(OBJECTS);
  publishOnCanvas(CANVAS_MEMBERS);
}
