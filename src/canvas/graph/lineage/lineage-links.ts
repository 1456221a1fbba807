import { afterMutation } from '../../stage/after-mutation';
import type { CanvasNode } from '../../stage/canvas-node';
import { pushUndoCommand } from '../../stage/history/history';
import type { LineageLink } from '../../stage/node-in-graph';
import { type NodeKind, nodeKind } from '../../stage/node-kinds';
import { canvasNodes, nodeById } from '../../stage/node-list';
import { say } from '../../stage/say';
import { redrawAround } from '../../stage/scene/redrawing-nodes';
import { linesGloballyHidden, tellIfLinesHidden } from '../edges/line-visibility';

type Role = LineageLink['role'];

/** A line to a node from what it was made from, and whether the user has hidden it. */
interface OwnedLink extends LineageLink {
  /** The id of the node that was made. */
  owner: string;
}

/** In the `graph` of kinds whose nodes are made from one other node, and have no edge to it. */
export const SOURCE_LINK = {
  links: ({ vdSourceId: from, vdLineHidden: isHidden = false }) =>
    from ? [{ role: 'generation', from, isHidden }] : [],
  hideLink(node, _role, isHidden) {
    node.vdLineHidden = isHidden;
  },
} satisfies NodeKind['graph'];

export function linksOf(node: CanvasNode): OwnedLink[] {
  const links = nodeKind(node.vdType)?.graph?.links?.(node) ?? [];
  return links.map((link) => ({ owner: node.vdId, ...link }));
}

/** The lines from a node to all that was made from it. */
export function linksTouching(id: string): OwnedLink[] {
  return canvasNodes()
    .flatMap(linksOf)
    .filter(({ from }) => from === id);
}

/** Whether the line is shown: neither hidden by itself, nor with all others. */
export function linkIsVisible(owner: CanvasNode, role: Role): boolean {
  return !linesGloballyHidden() && linksOf(owner).some((link) => link.role === role && !link.isHidden);
}

/** Hides these lines, or shows them, as one undo step. */
export function setLinksHidden(links: readonly OwnedLink[], isHidden: boolean, message: string): void {
  const after = links.map((link) => ({ ...link, isHidden }));
  apply(after);
  pushUndoCommand({ undo: () => apply(links), redo: () => apply(after) });
  afterMutation(message);
  if (!isHidden) tellIfLinesHidden();
}

/** Hides the lines from a node to all that was made from it; when none of them is shown, shows all. */
export function toggleAllLinksForNode(id: string): void {
  const links = linksTouching(id);
  const isHiding = links.some(({ isHidden }) => !isHidden);
  if (links.length === 0) say('这张图没有连线');
  else setLinksHidden(links, isHiding, isHiding ? '已断开与这张图相关的连线' : '已恢复与这张图相关的连线');
}

function apply(links: readonly OwnedLink[]): void {
  const owned = links.flatMap(({ owner, role, isHidden }) => {
    const node = nodeById(owner);
    return node ? [{ node, role, isHidden }] : [];
  });
  redrawAround(
    owned.map(({ node }) => node),
    () => {
      for (const { node, role, isHidden } of owned) nodeKind(node.vdType)?.graph?.hideLink?.(node, role, isHidden);
    },
  );
}
