import { picturesAt, sourcesAt } from '../canvas/graph/connected';
import { camerasGiven, type GivenCamera, picturesGiven } from '../canvas/graph/given-pictures';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { MAX_GENERATOR_CAMERAS } from '../canvas/stage/constants';
import { generatorInputs, type MarkCamera } from './inputs';

/** What the user has marked on a camera's picture, and the mark tool that has it. */
export interface MarkInfo {
  group: CanvasNode;
  camera: MarkCamera;
}

/**
 * The pictures that a node works from which are connected to one of its inputs, as a generator sees them: a mark tool gives
 * those that it marks. Each comes once, at its first place; the last one to mark a picture counts.
 */
export function camerasAt(
  node: CanvasNode,
  port = 'structure',
  limit = MAX_GENERATOR_CAMERAS,
): { nodes: CanvasNode[]; markBySource: ReadonlyMap<string, MarkInfo> } {
  const given = sourcesAt(node, port).flatMap(camerasGiven);
  const cameras = new Set(given.map(({ picture }) => picture));
  const markBySource = new Map(
    given.flatMap((camera) => markOf(camera) ?? []).map((mark) => [mark.camera.sourceId, mark]),
  );
  return { nodes: [...cameras].slice(0, limit), markBySource };
}

function markOf({ picture, by }: GivenCamera): MarkInfo | undefined {
  const marked = picture === by ? [] : (generatorInputs().markCameras?.(by) ?? []);
  const camera = marked.find(({ sourceId }) => sourceId === picture.vdId);
  return camera && { group: by, camera };
}

/** The picture whose look a generator's results are to have. */
export function styleInput(generator: CanvasNode): CanvasNode | undefined {
  return picturesAt(generator, 'style')[0];
}

/**
 * Those of a generator's pictures that the user has drawn marks on. They go with these, and without a style reference; and of what
 * shows a finished room, nothing else is changed.
 */
export function markedCameras(generator: CanvasNode, limit?: number): { marked: CanvasNode[]; areAll: boolean } {
  const { nodes, markBySource } = camerasAt(generator, 'structure', limit);
  const marked = nodes.filter(({ vdId }) => markBySource.get(vdId)?.camera.isDrawn);
  return { marked, areAll: marked.length > 0 && marked.length === nodes.length };
}

/**
 * Why a generator has to wait: it is fed by a node that has made nothing yet, and will not have by then (`isComing`). Empty when it
 * need not.
 */
export function awaitedInput(generator: CanvasNode, isComing: (source: CanvasNode) => boolean = () => false): string {
  const sources = ['structure', 'style'].flatMap((port) => sourcesAt(generator, port));
  const awaited = sources.find((source) => !picturesGiven(source).length && !isComing(source));
  return awaited ? `「${awaited.vdLabel || '生成节点'}」还没有结果，请先生成` : '';
}
