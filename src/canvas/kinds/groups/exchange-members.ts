import type { EdgeRecord } from '../../../contract/canvas-state';
import { presenceOf } from '../../editing/history/detached';
import { restoreGraphEdges, withdrawEdges } from '../../graph/open-graph';
import { pushUndoCommand } from '../../stage/history/history';
import type { Taken } from '../../stage/history/taken-places';
import { keepForMembers, realEdges } from './group-node';

/** Some nodes with all their edges. Their neighbours notice neither that these leave nor that they come back. */
interface Side {
  isOwn(edge: Readonly<EdgeRecord>): boolean;
  takeOff(): void;
  putBack(): void;
  dispose(): void;
}

/**
 * One undo step of nodes that have come in the place of others: a card for its members, or these for the card. The ones
 * that left have been taken off. `gained` answers the edges that they have come to since then. What a run has made of them
 * after an undo stays connected by a redo, too.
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
      const edges = realEdges().filter((edge) => left.isOwn(edge) || now.isOwn(edge));
      left.takeOff();
      now.putBack();
      restoreGraphEdges([...keepForMembers(edges), ...edges]);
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
    isOwn,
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
