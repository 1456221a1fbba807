import type { EdgeRecord, NodeRecord } from '../../../contract/canvas-state';
import { number } from '../../cards/record-fields';
import { presenceOf } from '../../editing/history/detached';
import { restoreGraphEdges, withdrawEdges } from '../../graph/open-graph';
import { pushUndoCommand } from '../../stage/history/history';
import type { Taken } from '../../stage/history/taken-places';
import { nodeKind } from '../../stage/node-kinds';
import { nodeById, nodes, rebuildNodeIndex } from '../../stage/node-list';
import { restack } from '../../stage/stacking';
import { takeTextures } from '../../stage/textures/taking-over';
import { isGroupNode, keepForMembers, realEdges, rewriteMembers } from './group-node';

type Records = ReadonlyMap<string, NodeRecord>;

/** Some nodes with all their edges. Their neighbours notice neither that these leave nor that they come back. */
interface Side {
  isOwn(edge: Readonly<EdgeRecord>): boolean;
  takeOff(): void;
  putBack(): void;
  /** The members as they are now: these nodes themselves, or those that are merged into them. */
  members(): Records;
  dispose(): void;
}

/**
 * One undo step of nodes that have come in the place of others: a card for its members, or these for the card. The ones
 * that left have been taken off. What has come to the members on the one side since then goes along to the other, with the
 * lines to what a run has made of them.
 */
export function pushExchange(left: Side, came: ReadonlySet<string>): void {
  const now = exchangeSide(came);
  const known = new Set(realEdges().map(({ id }) => id));
  let before = now.members();
  const exchange = (leaving: Side, coming: Side) => {
    const late = realEdges().filter((edge) => !known.has(edge.id) && (left.isOwn(edge) || now.isOwn(edge)));
    const after = leaving.members();
    leaving.takeOff();
    coming.putBack();
    bringAlong(before, after, coming);
    before = coming.members();
    restoreGraphEdges([...keepForMembers(late), ...late]);
  };
  pushUndoCommand({
    undo: () => exchange(now, left),
    redo: () => exchange(left, now),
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
    members() {
      const records = [...ids].flatMap((id) => {
        const node = nodeById(id);
        if (isGroupNode(node)) return node.vdCollapsedTemplate.nodes;
        return (node && nodeKind(node.vdType)?.write(node)) || [];
      });
      return new Map(records.map((record) => [record.id, record]));
    },
    dispose,
  };
}

/** The user's own steps have been undone by now: what differs has come late, as a paid picture or an answer does. */
function bringAlong(before: Records, after: Records, coming: Side): void {
  const changed = [...coming.members().values()].flatMap((there) => {
    const [then, now] = [before.get(there.id), after.get(there.id)];
    if (!then || !now || isSame(then, now)) return [];
    const [x = 0, y = 0] = (['x', 'y'] as const).map(
      (axis) => (number(there[axis]) ?? 0) + (number(now[axis]) ?? 0) - (number(then[axis]) ?? 0),
    );
    return { ...now, x, y, stack: there.stack };
  });
  if (changed.length === 0) return;
  rewriteMembers(changed);
  for (const record of changed) if (nodeById(record.id)) makeAnew(record);
  rebuildNodeIndex();
  restack();
}

/** How nodes lie over one another changes with each click. */
function isSame(one: NodeRecord, other: NodeRecord): boolean {
  const [before, now] = [one, other].map(({ stack, ...record }) => record);
  return one === other || JSON.stringify(before) === JSON.stringify(now);
}

function makeAnew(record: NodeRecord): void {
  const place = nodes.findIndex(({ id }) => id === record.id);
  const count = nodes.length;
  void nodeKind(record.type)?.build(record, { deferMedia: true });
  const [made] = nodes.splice(count);
  if (!made) return;
  const [before] = nodes.splice(place, 1, made);
  if (before) takeTextures([before.sceneNode], [made.sceneNode]);
  before?.sceneNode.destroy();
}
