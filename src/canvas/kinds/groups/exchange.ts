import type { EdgeRecord } from '../../../contract/canvas-state';
import { presenceOf } from '../../editing/history/detached';
import { restoreGraphEdges, withdrawEdges } from '../../graph/open-graph';
import { pushUndoCommand } from '../../stage/history/history';
import type { Taken } from '../../stage/history/places';

/** Some nodes with all their edges. Their neighbours notice neither that these leave nor that they come back. */
interface Side {
  takeOff(): void;
  putBack(): void;
  dispose(): void;
}

/**
 * One undo step of nodes that have come in the place of others: a card for its members, or these for the card. The ones
 * that left have been taken off. `gained` answers the edges that they have come to since then.
 */
export function pushExchange(
  left: Side,
  came: ReadonlySet<string>,
  gained: () => readonly EdgeRecord[] = () => [],
): void {
  const now = exchangeSide(came);
  pushUndoCommand({
    undo() {
      const edges = gained();
      now.takeOff();
      left.putBack();
      restoreGraphEdges(edges);
    },
    redo() {
      left.takeOff();
      now.putBack();
    },
    dispose() {
      left.dispose();
      now.dispose();
    },
  });
}

export function exchangeSide(ids: ReadonlySet<string>): Side {
  const { takeOff, putBack, dispose } = presenceOf(ids, { areMerged: true });
  const isOwn = ({ from, to }: Readonly<EdgeRecord>) => ids.has(from) || ids.has(to);
  let edges: Taken<EdgeRecord>[] = [];
  return {
    takeOff() {
      edges = withdrawEdges(isOwn);
      takeOff();
    },
    putBack() {
      putBack();
      restoreGraphEdges(
        edges.map(({ item }) => item),
        edges,
      );
    },
    dispose,
  };
}
