import { nodeKind } from '../../canvas/stage/node-kinds';
import { type NodeEntry, nodes } from '../../canvas/stage/node-list';

/** The nodes that stand for pictures, in the order of their creation. */
export function listedNodes(): NodeEntry[] {
  return nodes.filter(({ type, sceneNode }) => nodeKind(type)?.pictures?.listed?.(sceneNode));
}

/** Whether a node is one of the user's favourites, or has one merged into it. */
export function isFavorite({ type, sceneNode: node }: NodeEntry): boolean {
  return !!node.vdFavorite || !!nodeKind(type)?.pictures?.listed?.(node)?.hasFavorite;
}

/** All that a search finds a node by, in small letters. */
export function nodeSearchText({ type, sceneNode: node }: NodeEntry): string {
  const { words = [] } = nodeKind(type)?.pictures?.listed?.(node) ?? {};
  return [node.vdLabel, node.vdRoom, ...words].filter(Boolean).join(' ').toLowerCase();
}
