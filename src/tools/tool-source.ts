import { sourcesAt } from '../canvas/graph/connected';
import { camerasGiven, picturesGiven } from '../canvas/graph/given-pictures';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { presentNode } from '../canvas/stage/merged-nodes';
import type { ToolFields, ToolNode } from './tool-node';
import { toolOf } from './tools';

/**
 * The node whose picture the card shows, which can be merged into a card; undefined while there is none. Of several, it is the
 * one on which the user has drawn: others come before it while a generator works.
 */
export function sourceOf({ vdSourceId, vdToolKind, vdDrawnOnId }: ToolFields): CanvasNode | undefined {
  const given = picturesGiven(presentNode(vdSourceId));
  const pictures = toolOf(vdToolKind)?.withoutMarks ? given.flatMap((each) => beneathMarks(each) ?? []) : given;
  return pictures.find(({ vdId }) => vdId === vdDrawnOnId) ?? pictures[0];
}

/** The one that is seen there: the user chooses it. */
function beneathMarks(given: CanvasNode): CanvasNode | undefined {
  const cameras = camerasGiven(given);
  return (cameras.find(({ picture }) => picture.vdId === given.vdSourceId) ?? cameras[0])?.picture;
}

/** What the user is told while the node that the card is connected to has no picture yet; empty without such a node. */
export function saidOfSource(card: ToolNode): string {
  const from = sourceOf(card) ? undefined : (presentNode(card.vdSourceId) ?? sourcesAt(card, 'image')[0]);
  return from ? `「${from.vdLabel || '来源节点'}」还没有结果，请先生成` : '';
}
