import { type CanvasNode, nodeKind } from '../../engine/node-kinds';
import { nodeIndex } from '../../engine/node-list';
import { allLinks } from '../arranging/links';

const grouping = (node: CanvasNode | undefined) => node && nodeKind(node.vdType)?.grouping;

/**
 * The nodes that are merged together when these are chosen: with a single one, the whole of the workflow that it stands
 * in, without the pictures around it.
 */
export function collapseTargets(chosen: readonly CanvasNode[]): CanvasNode[] {
  const [picked] = chosen;
  const targets = picked && chosen.length === 1 ? autoCollapseWorkflowTargets(picked) : chosen;
  return targets.filter(grouping);
}

function autoCollapseWorkflowTargets(picked: CanvasNode): CanvasNode[] {
  if (grouping(picked) !== 'network' && !nodeKind(picked.vdType)?.isMedia) return [picked];
  const links = allLinks();
  const reached = new Set([picked]);
  // It grows while it is walked.
  for (const { vdId } of reached) {
    for (const { from, to } of links) {
      if (from !== vdId && to !== vdId) continue;
      const neighbour = nodeIndex.get(from === vdId ? to : from)?.sceneNode;
      if (neighbour && grouping(neighbour) === 'network') reached.add(neighbour);
    }
  }
  return [...reached];
}
