import type { EdgeRecord } from '../../contract/canvas-state';
import type { CanvasNode } from '../stage/canvas-node';
import { presentNode } from '../stage/merged-nodes';
import type { LostInput } from '../stage/node-in-graph';
import { nodeKind } from '../stage/node-kinds';
import { nodeById, nodeIndex } from '../stage/node-list';
import { picturesGiven } from './given-pictures';

/** Tells a node that a new edge ends at it, perhaps as the only one at that input. */
export function inputAdded(target: CanvasNode, edge: Readonly<EdgeRecord>, isAsked: boolean, isOnly: boolean): void {
  const kind = nodeKind(target.vdType)?.graph;
  // What comes out of a card can name a picture that it is not connected with any more.
  const hasSource = !isOnly && !!presentNode(target.vdSourceId);
  if (kind?.sourcePort === edge.port && !hasSource) target.vdSourceId = edge.from;
  kind?.inputAdded?.(target, edge, isAsked);
}

/** Tells a node that an edge to it has gone: it no longer comes from there. Answers what it has lost. */
export function inputRemoved(target: CanvasNode, edge: Readonly<EdgeRecord>): LostInput | undefined {
  const kind = nodeKind(target.vdType)?.graph;
  const lost = kind?.inputRemoved?.(target, edge);
  // What was made from a deleted node still names it, but nothing can be done with a picture that is not there.
  const isSource = kind?.sourcePort ? kind.sourcePort === edge.port : nodeIndex.has(edge.from);
  const { vdSourceId = '' } = target;
  // An edge from a card can have been for one of the pictures that are merged into it.
  const given = kind?.sourcePort ? picturesGiven(nodeById(edge.from)) : [];
  const isOwn = vdSourceId === edge.from || given.some(({ vdId }) => vdId === vdSourceId);
  if (!isSource || !isOwn) return lost;
  target.vdSourceId = '';
  return {
    putBack(again) {
      again.vdSourceId = vdSourceId;
      lost?.putBack(again);
    },
  };
}
