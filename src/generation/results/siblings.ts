import { edgesInto } from '../../canvas/graph/connected';
import { oncePerPicture } from '../../canvas/graph/results';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { originalOutputDataURL } from '../../canvas/stage/media/outputs';
import { presentNode, presentNodes } from '../../canvas/stage/merged-nodes';
import {
  type GenerationContext,
  generatedResultCameraIndex,
  generatedResultTimeMs,
  seenResultContext,
  storedContext,
} from './generation-context';

/** How many results go along with the next one of their group. */
const MOST = 3;

/** Results that were made within this time belong together, where no run is known of them. */
const TOGETHER_MS = 20 * 60_000;

const PICTURE = { maxEdge: 896, quality: 0.9 };

/** Other results that a result has to go with, the ones that matter most first. */
export function rerollSiblingNodes(result: CanvasNode, context: GenerationContext | null): CanvasNode[] {
  return groupOf(result, context).slice(0, MOST);
}

/** Other results that go with one from which the user goes on: its other versions have been turned down. */
export function refinementSiblingNodes(result: CanvasNode, context: GenerationContext): CanvasNode[] {
  const own = beginningOf(result);
  return groupOf(result, context)
    .filter((node) => beginningOf(node) !== own)
    .slice(0, MOST);
}

/** The picture that a result was made from, through all results in between that were refined. */
function beginningOf(result: CanvasNode): string {
  let id = result.vdId;
  for (const passed = new Set<string>(); !passed.has(id); ) {
    passed.add(id);
    const node = presentNode(id);
    const context = node && (storedContext(node) ?? seenResultContext(node));
    id = context?.sourceNodeId || id;
  }
  return id;
}

function groupOf(result: CanvasNode, context: GenerationContext | null): CanvasNode[] {
  if (!context?.generatorId) return [];
  const { generatorId, consistencyReferenceIds } = context;
  const inherited = consistencyReferenceIds.flatMap((id) => presentNode(id) ?? []);
  const candidates = presentNodes().filter((node) => {
    const madeBy = storedContext(node)?.generatorId;
    return (!madeBy || madeBy === generatorId) && comesFrom(node, generatorId);
  });
  const group = context.generationRunId
    ? [...ofSameRun(candidates, context), ...inherited]
    : madeTogether(result, [...candidates, ...inherited], context);
  return oncePerPicture([result, ...new Set(group)]).filter((node) => node !== result);
}

/** The pictures of those that can be read, as data URLs. */
export function rerollConsistencyReferenceURLs(
  result: CanvasNode,
  context: GenerationContext | null,
): Promise<string[]> {
  return readSiblings(rerollSiblingNodes(result, context));
}

/** The pictures of these results, as data URLs, as far as they can be read. */
export async function readSiblings(siblings: readonly CanvasNode[]): Promise<string[]> {
  const pictures = await Promise.all(siblings.map((node) => originalOutputDataURL(node, PICTURE).catch(() => '')));
  return pictures.filter(Boolean);
}

function comesFrom(node: CanvasNode, generatorId: string): boolean {
  return edgesInto(node).some(({ from, port }) => from === generatorId && port === 'source');
}

function ofSameRun(candidates: CanvasNode[], { generationRunId, cameraIndex }: GenerationContext): CanvasNode[] {
  return candidates
    .flatMap((node) => {
      const made = storedContext(node);
      return made?.generationRunId === generationRunId ? { node, made } : [];
    })
    .sort(
      (one, other) =>
        firstIf(isLocked(one.node), isLocked(other.node)) ||
        firstIf(one.made.cameraIndex !== cameraIndex, other.made.cameraIndex !== cameraIndex) ||
        byText(one.made.createdAt, other.made.createdAt),
    )
    .map(({ node }) => node);
}

function madeTogether(result: CanvasNode, candidates: CanvasNode[], { cameraIndex }: GenerationContext): CanvasNode[] {
  const madeAt = generatedResultTimeMs(result);
  const distanceTo = (node: CanvasNode) => {
    const time = generatedResultTimeMs(node);
    return madeAt && time ? Math.abs(time - madeAt) : Number.POSITIVE_INFINITY;
  };
  const isOtherCamera = (node: CanvasNode) => generatedResultCameraIndex(node) !== cameraIndex;
  return candidates
    .map((node) => ({ node, distance: distanceTo(node) }))
    .filter(({ distance }) => !madeAt || distance <= TOGETHER_MS || distance === Number.POSITIVE_INFINITY)
    .sort(
      (one, other) =>
        (one.distance === other.distance ? 0 : one.distance - other.distance) ||
        firstIf(isLocked(one.node), isLocked(other.node)) ||
        firstIf(isOtherCamera(one.node), isOtherCamera(other.node)) ||
        byText(one.node.vdId, other.node.vdId),
    )
    .map(({ node }) => node);
}

function isLocked(node: CanvasNode): boolean {
  return 'vdConfirmed' in node && !!node.vdConfirmed;
}

function firstIf(one: boolean, other: boolean): number {
  return Number(other) - Number(one);
}

function byText(one: string, other: string): number {
  return one < other ? -1 : Number(one > other);
}
