import {
  linkIsVisible,
  linksOf,
  linksTouching,
  setLinksHidden,
  toggleAllLinksForNode,
} from '../../graph/lineage/lineage-links';
import type { CanvasNode } from '../../stage/canvas-node';
import type { NodeEntry } from '../../stage/menu/menu-offers';
import type { LineageLink } from '../../stage/node-in-graph';

interface Wording {
  /** What the line is called. */
  name: string;
  /** What is said of it once it is hidden or shown; by its name unless told otherwise. */
  message?: string;
}

/** Hides the lines of these roles that lead to a node, or shows them when none is to be seen. */
export function linkEntry(
  node: CanvasNode,
  roles: readonly [LineageLink['role'], ...LineageLink['role'][]],
  { name, message }: Wording,
): NodeEntry {
  const [role] = roles;
  const links = linksOf(node).filter((link) => roles.includes(link.role));
  const isHiding = links.some(({ role }) => linkIsVisible(node, role));
  const words = `${isHiding ? '断开' : '恢复'}${name}连线`;
  return {
    section: 'node',
    id: roles.length > 1 ? 'both' : role === 'generation' ? 'line' : role,
    label: words,
    when: links.length > 0,
    run: () => setLinksHidden(links, isHiding, message ?? `已${words}`),
  };
}

/** Hides all lines from a picture to what was made from it, or shows them. */
export function linksEntry({ vdId }: CanvasNode): NodeEntry {
  const links = linksTouching(vdId);
  const act = links.some(({ isHidden }) => !isHidden) ? '断开' : '恢复';
  return {
    section: 'content',
    id: 'links',
    label: `${act}与这张图相关的 ${links.length} 条连线`,
    when: links.length > 0,
    run: () => toggleAllLinksForNode(vdId),
  };
}
