import { grouped } from '../../../contract/grouped';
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
  const targets = grouped(links.map(({ from, to }) => [from, to]));
  const between = linesBetween((from) => targets.get(from) ?? []);
  return links.flatMap(({ from, to }) => between(from, to) ?? []);
}
