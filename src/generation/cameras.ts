import { graphInputNodesForPort } from '../canvas/graph/connected';
import { MAX_GENERATOR_CAMERAS } from '../canvas/stage/constants';
import type { CanvasNode } from '../canvas/stage/node-kinds';
import { nodeById } from '../canvas/stage/node-list';
import { generatorInputs, type MarkCamera } from './inputs';
import { newestResults, standsFor } from './newest-results';

/** What the user has marked on a camera's picture, and the mark tool that has it. */
export interface MarkInfo {
  group: CanvasNode;
  camera: MarkCamera;
}

/**
 * The pictures that a generator works from, given what is connected to it: a mark tool stands for those that it marks, another
 * generator for its newest results. Each comes once, at its first place; the last one to mark a picture counts.
 */
export function expandGeneratorStructureInputs(
  sources: readonly CanvasNode[],
  limit = MAX_GENERATOR_CAMERAS,
): { nodes: CanvasNode[]; markBySource: ReadonlyMap<string, MarkInfo> } {
  const cameras = new Set<CanvasNode>();
  const markBySource = new Map<string, MarkInfo>();
  for (const source of sources) {
    if (source.vdToolKind !== 'mark') {
      for (const picture of standsFor(source)) cameras.add(picture);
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

/** The picture whose look a generator's results are to have. */
export function styleInput(generator: CanvasNode): CanvasNode | undefined {
  const [style] = graphInputNodesForPort(generator, 'style');
  return style && standsFor(style)[0];
}

/**
 * Why a generator has to wait: it is fed by another one that has made nothing yet, and is not `coming` by its turn. Empty when
 * it need not.
 */
export function awaitedInput(generator: CanvasNode, isComing: (source: CanvasNode) => boolean = () => false): string {
  const sources = ['structure', 'style'].flatMap((port) => graphInputNodesForPort(generator, port));
  const awaited = sources.find(
    (source) => source.vdType === 'generator' && !newestResults(source).length && !isComing(source),
  );
  return awaited ? `「${awaited.vdLabel || '生成节点'}」还没有结果，请先生成` : '';
}
