import { asRecord, asText } from '../../contract/plain';
import type { CanvasNode } from '../stage/canvas-node';
import { timeInId } from '../stage/image-ids';
import { mediaNodeSource } from '../stage/media/sources';
import { presentNodes } from '../stage/merged-nodes';
import { picturesOf } from '../stage/node-kinds';
import { graphStore } from './open-graph';

/** All pictures that a generator or a tool has made, wherever they are by now. */
export function resultsOf({ vdId }: CanvasNode): CanvasNode[] {
  return presentNodes().filter((node) => picturesOf(node)?.isMedia && makerOf(node) === vdId);
}

/**
 * Those of its latest run, in the order of what they show: they come in any, and a tool works on the first. None before it has
 * made any.
 */
export function newestResults(maker: CanvasNode): CanvasNode[] {
  const results = resultsOf(maker);
  // Members of a merged card come back as the last ones, however old they are.
  const latest = results.reduce<CanvasNode | undefined>(
    (newest, node) => (newest && madeAt(newest) > madeAt(node) ? newest : node),
    undefined,
  );
  const [run, source] = latest ? [runOf(latest), mediaNodeSource(latest)] : ['', ''];
  // A copy is as old as its original, which counts.
  const isNewest = (node: CanvasNode) =>
    node === latest || (run && run === runOf(node)) || (source && source === mediaNodeSource(node));
  return oncePerPicture(results.filter(isNewest).sort(byCamera));
}

/** Without copies, which show the same once more. */
export function oncePerPicture(results: readonly CanvasNode[]): CanvasNode[] {
  const sources = results.map((node) => mediaNodeSource(node));
  return results.filter((_, place) => !sources[place] || sources.indexOf(sources[place]) === place);
}

/** The run in which a picture was made; empty where that is not known. */
export function runOf(result: CanvasNode): string {
  const { generationRunId, runId } = making(result);
  return asText(generationRunId) || asText(runId) || (result.vdRunId ?? '');
}

function byCamera(...nodes: [one: CanvasNode, other: CanvasNode]): number {
  const [one, other] = nodes.map(making);
  const apart = (field: string) => Number(one?.[field]) - Number(other?.[field]) || 0;
  return apart('cameraIndex') || apart('variantIndex');
}

/** The id of the generator or tool that has made a picture, or of the node that it was made from. */
export function makerOf(result: CanvasNode): string | undefined {
  const { edges, incoming } = graphStore();
  const noted = asText(making(result).generatorId);
  if (noted) return noted;
  // Results of earlier versions are told by their edge alone.
  const made = [...(incoming.get(result.vdId) ?? [])].find((id) => edges.get(id)?.role === 'result');
  return edges.get(made ?? '')?.from ?? result.vdSourceId;
}

/** In milliseconds since 1970; 0 where that is not known. */
export function madeAt(result: CanvasNode): number {
  return Date.parse(asText(making(result).createdAt)) || timeInId(result.vdId);
}

/** What a result has noted of how it was made. */
function making(result: CanvasNode): Record<string, unknown> {
  return 'vdGenerationContext' in result ? asRecord(result.vdGenerationContext) : {};
}
