import { allLinks, networkOf } from '../../editing/arranging/feeding-pairs';
import { isComparableNode } from '../../editing/selection/selection';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import { nodeById } from '../../stage/node-list';

const grouping = (node: CanvasNode | undefined) => node && nodeKind(node.vdType)?.grouping;

/**
 * The nodes that are merged together when these are chosen: with a single one, the whole of the workflow that it stands
 * in, without the pictures around it unless there is nothing else.
 */
export function collapseTargets(chosen: readonly CanvasNode[]): CanvasNode[] {
  const [picked] = chosen;
  const targets = picked && chosen.length === 1 ? autoCollapseWorkflowTargets(picked) : chosen;
  return targets.filter(grouping);
}

function autoCollapseWorkflowTargets(picked: CanvasNode): CanvasNode[] {
  if (grouping(picked) !== 'network' && !isComparableNode(picked)) return [picked];
  const isPart = (id: string) => id === picked.vdId || grouping(nodeById(id)) === 'network';
  const links = allLinks().filter(({ from, to }) => isPart(from) && isPart(to));
  const workflow = networkOf(picked.vdId, links);
  // Where it has only pictures around it, they are the workflow.
  const ids = workflow.length > 1 ? workflow : networkOf(picked.vdId, allLinks());
  return ids.flatMap((id) => nodeById(id) ?? []);
}
