import { grouped } from '../../../contract/grouped';
import { nodeKind } from '../../stage/node-kinds';
import { nodes } from '../../stage/node-list';
import { type LineOnCanvas, linesBetween } from './edges-on-canvas';

/** Says that one node was made from another, by their ids. */
interface Link {
  from: string;
  to: string;
}

/** Those that the user has not hidden. */
export function shownLinks(): Link[] {
  return nodes.flatMap(({ id, type, sceneNode }) =>
    (nodeKind(type)?.graph?.links?.(sceneNode) ?? []).flatMap(({ from, isHidden }) =>
      isHidden ? [] : { from, to: id },
    ),
  );
}

/** The lines of all shown links, or of some: to work out where one leads takes longer than everything else. */
export function linksOnCanvas(isWanted: (link: Link) => boolean = () => true): LineOnCanvas[] {
  const links = shownLinks();
  const targets = grouped(links.map(({ from, to }) => [from, to]));
  const between = linesBetween((from) => targets.get(from) ?? []);
  return links.filter(isWanted).flatMap(({ from, to }) => between(from, to) ?? []);
}
