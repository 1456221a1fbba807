import { setSelection } from '../../canvas/editing/selection/selection';
import { graphStore } from '../../canvas/graph/open-graph';
import { expandCollapsedCard } from '../../canvas/kinds/groups/expand';
import { type GroupNode, isGroupNode } from '../../canvas/kinds/groups/group-node';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { nodeById } from '../../canvas/stage/node-list';
import type { WorkOutcome } from '../../canvas/stage/node-work/work-outcome';
import { selection } from '../../canvas/stage/selection';

/** The groups in which something is merged that a node is connected to. */
export function groupsAtInputs({ vdId }: CanvasNode): GroupNode[] {
  const sources = [...graphStore().edges.values()].flatMap(({ from, to }) =>
    to === vdId ? (nodeById(from) ?? []) : [],
  );
  return [...new Set(sources)].filter(isGroupNode);
}

/**
 * What decides on a node's work comes back before that begins: the user sees what it is made from. Answers why something has
 * not; null when all has.
 */
export async function expandInputs(node: CanvasNode): Promise<WorkOutcome | null> {
  const chosen = selection();
  for (const group of groupsAtInputs(node)) {
    const expanded = await expandCollapsedCard(group);
    if (expanded.ending !== 'made') return expanded;
  }
  setSelection(chosen.filter((each) => each.getStage()));
  return null;
}
