import type { EdgeRecord } from '../../contract/canvas-state';
import { type CanvasNode, type LostInput, nodeKind } from '../stage/node-kinds';
import { nodeIndex } from '../stage/node-list';

/** Tells a node that a new edge ends at it. */
export function inputAdded(target: CanvasNode, edge: Readonly<EdgeRecord>, isAsked: boolean): void {
  const kind = nodeKind(target.vdType)?.graph;
  const hasSource = nodeIndex.has(target.vdSourceId ?? '');
  if (kind?.sourcePort === edge.port && !hasSource) target.vdSourceId = edge.from;
  kind?.inputAdded?.(target, edge, isAsked);
}

/** Tells a node that an edge to it has gone: it no longer comes from there. Answers what it has lost. */
export function inputRemoved(target: CanvasNode, edge: Readonly<EdgeRecord>): LostInput | undefined {
  const kind = nodeKind(target.vdType)?.graph;
  const lost = kind?.inputRemoved?.(target, edge);
  // What was made from a deleted node still names it, but nothing can be done with a picture that is not there.
  const isSource = kind?.sourcePort ? kind.sourcePort === edge.port : nodeIndex.has(edge.from);
  if (!isSource || target.vdSourceId !== edge.from) return lost;
  target.vdSourceId = '';
  return {
    putBack(again) {
      again.vdSourceId = edge.from;
      lost?.putBack(again);
    },
  };
}
