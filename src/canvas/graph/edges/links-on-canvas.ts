import { nodeKind } from '../../stage/node-kinds';
import { nodes } from '../../stage/node-list';
import { type LineOnCanvas, linesBetween } from './edges-on-canvas';

/** The lines that say what nodes were made from, without those that the user has hidden. */
export function linksOnCanvas(): LineOnCanvas[] {
  const links = nodes.flatMap(({ id, type, sceneNode }) =>
    (nodeKind(type)?.graph?.links?.(sceneNode) ?? []).flatMap(({ from, isHidden }) =>
      isHidden ? [] : { from, to: id },
    ),
  );
  const targets = new Map<string, string[]>();
  for (const { from, to } of links) {
    const known = targets.get(from);
    if (known) known.push(to);
    else targets.set(from, [to]);
  }
  const between = linesBetween((from) => targets.get(from) ?? []);
  return links.flatMap(({ from, to }) => between(from, to) ?? []);
}
