import { setSelection } from '../../canvas/editing/selection/selection';
import { graphStore } from '../../canvas/graph/open-graph';
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { type GroupNode, isGroupNode } from '../../canvas/kinds/groups/group-node';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import type { WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { selection } from '../../canvas/stage/selection';
import type { GeneratorNode } from '../generator/generator-node';
import type { DesignMode } from '../recipes/design-modes';
import { structureInputs, structureLimit } from './run-inputs';

/** The groups in which something is merged that a node works with. */
export function mergedInputs({ vdId }: CanvasNode) {
  const sources = [...graphStore().edges.values()].flatMap(({ from, to }) => (to === vdId ? [from] : []));
  return [...new Set(sources)].map((id) => nodeById(id)).filter(isGroupNode);
}

/** How many pictures a generator works from once those are expanded that are merged. */
export function structureCount(node: GeneratorNode, mode: DesignMode): number {
  const merged = new Set(mergedInputs(node));
  const { nodes } = structureInputs(node, mode);
  const others = nodes.filter((input) => !merged.has(input as GroupNode));
  const members = new Set(
    [...merged].flatMap(({ vdCollapsedBoundaryEdges: edges }) =>
      edges.flatMap(({ from, to, port }) => (to === node.vdId && port === 'structure' ? from : [])),
    ),
  );
  return Math.min(structureLimit(mode), others.length + members.size);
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
