import type { CanvasNode } from '../../canvas/engine/node-kinds';
import { nodeById } from '../../canvas/engine/node-list';
import { selection } from '../../canvas/engine/selection';
import { graphStore } from '../../canvas/graph/open-graph';
import { expandCollapsedCard } from '../../canvas/nodes/groups/expand';
import { isGroupNode } from '../../canvas/nodes/groups/group-node';
import { setSelection } from '../../canvas/nodes/selection/selection';

/** The groups in which something is merged that a node works with. */
export function mergedInputs({ vdId }: CanvasNode) {
  const sources = [...graphStore().edges.values()].flatMap(({ from, to }) => (to === vdId ? [from] : []));
  return [...new Set(sources)].map((id) => nodeById(id)).filter(isGroupNode);
}

/** A group's card shows one picture, whichever of its members are connected: they come back before they are needed. */
export async function expandInputs(node: CanvasNode): Promise<void> {
  const chosen = selection();
  for (const group of mergedInputs(node)) await expandCollapsedCard(group);
  setSelection(chosen.filter((each) => each.getStage()));
}
