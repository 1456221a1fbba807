import type { CanvasNode } from '../canvas/stage/node-kinds';
import { canvasNodes, nodeById } from '../canvas/stage/node-list';
import { asRecord, asText } from '../contract/plain';

/** The pictures of a generator's latest run, in the order in which they came; none before it has made any. */
export function newestResults({ vdId }: CanvasNode): CanvasNode[] {
  const results = canvasNodes().flatMap((node) => {
    const run = runOf(node, vdId);
    return run === undefined ? [] : { node, run };
  });
  const latest = results.at(-1);
  return results.flatMap(({ node, run }) => (node === latest?.node || (run && run === latest?.run) ? node : []));
}

/** A generator that feeds others stands for what it has made; any other node for itself. */
export function standsFor(source: CanvasNode): CanvasNode[] {
  return source.vdType === 'generator' ? newestResults(source) : [source];
}

/** Whether a node is connected by this edge's beginning, or by the generator that has made it. */
export function isFedFrom(from: string, sourceId: string): boolean {
  const source = nodeById(from);
  return from === sourceId || (!!source && standsFor(source).some(({ vdId }) => vdId === sourceId));
}

/** The run of the generator that has made a picture; empty where it is not known, undefined for what is none of its results. */
function runOf(node: CanvasNode, generatorId: string): string | undefined {
  if (node.vdType === 'variant') return node.vdSourceId === generatorId ? '' : undefined;
  const made = 'vdGenerationContext' in node ? asRecord(node.vdGenerationContext) : {};
  if (made.generatorId !== generatorId) return undefined;
  return asText(made.generationRunId ?? made.runId);
}
