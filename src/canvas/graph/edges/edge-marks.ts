import { followClear } from '../../stage/clearing';
import { redrawEdges } from './redrawing-edges';

/** Why the user's own doing makes an edge stand out: it is about to be cut, is selected, or lies under the pointer. */
type EdgeMark = 'cut' | 'selected' | 'hovered';

const marked: Record<EdgeMark, ReadonlySet<string>> = { cut: new Set(), selected: new Set(), hovered: new Set() };

/** Makes these edges, given by their ids, the only ones that stand out for this reason. */
export function markEdges(mark: EdgeMark, ids: Iterable<string> = []): void {
  const [before, after] = [marked[mark], new Set(ids)];
  marked[mark] = after;
  redrawEdges([...before, ...after].filter((id) => before.has(id) !== after.has(id)));
}

export function markedEdges(mark: EdgeMark): ReadonlySet<string> {
  return marked[mark];
}

/** The edges of a canvas that is left are gone. */
export function startEdgeMarks(): void {
  followClear(() => {
    for (const mark of ['cut', 'selected', 'hovered'] as const) marked[mark] = new Set();
  });
}
