import { MAX_GENERATOR_CAMERAS } from '../canvas/stage/constants';
import type { CanvasNode } from '../canvas/stage/node-kinds';
import { nodeById } from '../canvas/stage/node-list';
import { generatorInputs, type MarkCamera } from './inputs';

/** What the user has marked on a camera's picture, and the mark tool that has it. */
export interface MarkInfo {
  group: CanvasNode;
  camera: MarkCamera;
}

/**
 * The pictures that a generator works from, given what is connected to it: a mark tool stands for those that it marks. Each
 * comes once, at its first place; the last one to mark a picture counts.
 */
export function expandGeneratorStructureInputs(
  sources: readonly CanvasNode[],
  limit = MAX_GENERATOR_CAMERAS,
): { nodes: CanvasNode[]; markBySource: ReadonlyMap<string, MarkInfo> } {
  const cameras = new Set<CanvasNode>();
  const markBySource = new Map<string, MarkInfo>();
  for (const source of sources) {
    if (source.vdToolKind !== 'mark') {
      cameras.add(source);
      continue;
    }
    for (const camera of generatorInputs().markCameras?.(source) ?? []) {
      const marked = nodeById(camera.sourceId);
      if (!marked) continue;
      cameras.add(marked);
      markBySource.set(marked.vdId, { group: source, camera });
    }
  }
  return { nodes: [...cameras].slice(0, limit), markBySource };
}
