import { logBoot } from '../../../shell/boot-log';
import { writeAnew } from '../../cards/stored-record';
import { forgetAbsentEnds } from '../../graph/absent-ends';
import { disconnect, graphStore, reconnect } from '../../graph/open-graph';
import type { CanvasNode } from '../../stage/canvas-node';
import { historyMoment, pushUndoCommand } from '../../stage/history/history';
import { nodeById, nodes } from '../../stage/node-list';
import { type NodeReferences, nodeReferences } from '../../stage/node-references';
import { type ProjectScope, projectScope } from '../../stage/project-scope';
import { select } from '../selection/selection';
import { presenceOf } from './detached';

/** An operation that makes nodes or edges, from its beginning until it is one undo step. */
export interface CreationCapture {
  readonly scope: ProjectScope | null;
  /** The nodes and edges that were there before, by id; with each node, what it was made from. */
  readonly present: { nodes: ReadonlyMap<string, string | undefined>; edges: ReadonlySet<string> };
  readonly references: NodeReferences;
  /** The nodes that the operation has named as its own. */
  readonly own: Set<string>;
  /** Edges that have given way to those of the new nodes. */
  readonly replaced: ReturnType<typeof disconnect>;
  readonly begun: number;
  /** When the first of them was made. */
  moment?: number;
  /** Whether the operation has waited for anything since it began. */
  hasWaited: boolean;
}

/** What else belongs to the undo step. */
export interface Undoing {
  /** What the user is told when it has been undone. */
  undone?: string | undefined;
  /** The new nodes leave the canvas now. The undo ends when this has. */
  leave?(): unknown;
  /** They are on it again. */
  comeBack?(): void;
}

/** An operation that makes nodes or edges begins, or did at an earlier moment: what was undone since then can be redone. */
export function beginCreationCapture(begun = historyMoment()): CreationCapture {
  const capture: CreationCapture = {
    scope: projectScope(),
    present: {
      nodes: new Map(nodes.map(({ id, sceneNode }) => [id, sceneNode.vdSourceId])),
      edges: new Set(graphStore().edges.keys()),
    },
    references: nodeReferences(),
    own: new Set(),
    replaced: [],
    begun,
    hasWaited: false,
  };
  queueMicrotask(() => {
    capture.hasWaited = true;
  });
  return capture;
}

/**
 * Whoever waits between beginning and committing (for files, pictures, an engine) names each node as soon as it has
 * made it: only these count then, and nothing that the user has made meanwhile.
 */
export function addToCapture(capture: CreationCapture, { vdId }: Pick<CanvasNode, 'vdId'>): void {
  capture.own.add(vdId);
  if (capture.scope === projectScope()) capture.moment ??= historyMoment();
}

/**
 * Makes one undo step of what the operation has made: the nodes that it has named, or all nodes and edges that are new
 * when it has never waited. Nothing new, or another project opened meanwhile: no step. The caller ends the change.
 */
export function commitCreationCapture(
  capture: CreationCapture | null | undefined,
  label?: string,
  { undone, leave, comeBack }: Undoing = {},
): void {
  if (!capture || capture.scope !== projectScope()) return;
  const { present, references, own, replaced, begun, moment, hasWaited } = capture;
  const made = hasWaited ? [] : nodes.map(({ id }) => id).filter((id) => !present.nodes.has(id));
  const ids = new Set([...own, ...made]);
  const edgeIds = new Set(hasWaited ? [] : [...graphStore().edges.keys()].filter((id) => !present.edges.has(id)));
  if (!ids.size && !edgeIds.size) return;
  for (const { id, sceneNode } of nodes) if (ids.has(id)) writeAnew(sceneNode);

  const ends = new Set([...edgeIds].map((id) => graphStore().edges.get(id)?.to ?? ''));
  const givenWay = replaced.map(({ item }) => item);
  let takeBack = forgetAbsentEnds(givenWay);
  const { takeOff, putBack, dispose } = presenceOf(ids, { edgeIds, references });
  const undo = () => {
    const leaving = leave?.();
    takeOff();
    // The edge may have said once more what its end was made from.
    for (const id of ends) {
      const end = nodeById(id);
      if (end && present.nodes.has(id)) end.vdSourceId = present.nodes.get(id) ?? '';
    }
    reconnect(replaced);
    takeBack();
    select();
    return leaving;
  };
  const redo = () => {
    disconnect(({ id }) => replaced.some(({ item }) => item.id === id));
    putBack();
    takeBack = forgetAbsentEnds(givenWay);
    comeBack?.();
  };
  pushUndoCommand({ undo, redo, dispose, undone }, moment, begun);
  if (label) logBoot(`[history] ${label}`);
}
