import { nodeKind } from '../../stage/node-kinds';
import { nodes } from '../../stage/node-list';
import { type LineOnCanvas, linesBetween } from './edges-on-canvas';

/** The lines that say what nodes were made from, without those that the user has hidden. */
export function linksOnCanvas(): LineOnCanvas[] {
  const between = linesBetween();
  return nodes.flatMap(({ id, type, sceneNode }) => {
    const links = nodeKind(type)?.graph?.links?.(sceneNode) ?? [];
    return links.flatMap(({ from, isHidden }) => (isHidden ? [] : (between(from, id) ?? [])));
  });
}
