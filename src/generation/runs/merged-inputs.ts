import { setSelection } from '../../canvas/editing/selection/selection';
import { graphStore } from '../../canvas/graph/open-graph';
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { isGroupNode } from '../../canvas/kinds/groups/group-node';
import type { CanvasNode } from '../../canvas/stage/node-kinds';
import { nodeById } from '../../canvas/stage/node-list';
import { selection } from '../../canvas/stage/selection';
import type { WorkOutcome } from '../../canvas/stage/work/work-outcome';

/** The groups in which something is merged that a node works with. */
export function mergedInputs({ vdId }: CanvasNode) {
  const sources = [...graphStore().edges.values()].flatMap(({ from, to }) => (to === vdId ? [from] : []));
  return [...new Set(sources)].map((id) => nodeById(id)).filter(isGroupNode);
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
