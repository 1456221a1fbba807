import { setSelection } from '../../canvas/editing/selection/selection';
import { graphInputNodesForPort } from '../../canvas/graph/connected';
import { graphStore } from '../../canvas/graph/open-graph';
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { type GroupNode, groupOf, isGroupNode, isOnCanvas, lastPictures } from '../../canvas/kinds/groups/group-node';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import type { WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { selection } from '../../canvas/stage/selection';
import type { GeneratorNode } from '../generator/generator-node';
import { generatorInputs } from '../inputs';
import { standsFor } from '../newest-results';
import type { DesignMode } from '../recipes/design-modes';
import { structureLimit } from './run-inputs';

/** The groups in which something is merged that a node works with, be it by way of the marks on it. */
export function mergedInputs({ vdId }: CanvasNode): GroupNode[] {
  const sources = [...graphStore().edges.values()].flatMap(({ from, to }) =>
    to === vdId ? (nodeById(from) ?? []) : [],
  );
  const marked = sources.flatMap((source) => markedOn(source).flatMap((id) => groupOf(id) ?? []));
  return [...new Set([...sources, ...marked])].filter(isGroupNode);
}

/** The pictures that a generator works from once those are expanded that are merged, by their ids. */
export function structurePictures(node: GeneratorNode, mode: DesignMode): string[] {
  const pictures = graphInputNodesForPort(node, 'structure').flatMap((source) => {
    if (source.vdToolKind === 'mark') return markedOn(source).filter(isOnCanvas);
    if (!isGroupNode(source)) return standsFor(source).map(({ vdId }) => vdId);
    const own = source.vdCollapsedBoundaryEdges.filter(({ to, port }) => to === node.vdId && port === 'structure');
    // A line that was drawn from the card itself leads on from those.
    return own.length ? own.map(({ from }) => from) : lastPictures(source);
  });
  return [...new Set(pictures)].slice(0, structureLimit(mode));
}

/** The pictures that a tool has marks on, by their ids. */
function markedOn(source: CanvasNode): string[] {
  const cameras = source.vdToolKind === 'mark' ? generatorInputs().markCameras?.(source) : undefined;
  return cameras?.map(({ sourceId }) => sourceId) ?? [];
}

/**
 * A group's card shows one picture, whichever of its members are connected: they come back before they are needed.
 * Answers why one has not; null when all have.
 */
export async function expandInputs(node: CanvasNode): Promise<WorkOutcome | null> {
  const chosen = selection();
  for (const group of mergedInputs(node)) {
    const expanded = await expandCollapsedCard(group);
    if (expanded.ending !== 'made') return expanded;
  }
  setSelection(chosen.filter((each) => each.getStage()));
  return null;
}
