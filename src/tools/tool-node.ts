import type { Card } from '../canvas/cards/card';
import { camerasGiven, picturesGiven } from '../canvas/graph/given-pictures';
import { presentNode } from '../canvas/stage/merged-nodes';
import type { CanvasNode } from '../canvas/stage/node-kinds';
import { toolOf } from './tools';

/** What the card of every tool knows. */
export interface ToolFields {
  vdToolKind: string;
  /** The first one was a card that only opens its tool. */
  vdToolVersion: 1 | 2;
  vdToolLabel: string;
  vdToolSubtitle: string;
  vdLabel: string;
  /** The picture that the tool works on; of several, the one that is seen on the card. */
  vdSourceId: string;
  /** The result that the user refines with it, and in which round. */
  vdRefinementParentResultId: string;
  vdRefinementStableRound: number;
  /** How high the place of the picture is, in the card's units; 0 for a card that only opens its tool. */
  vdPreviewHeight: number;
  /** What the user draws with next; empty until chosen. */
  vdInlineTool: string;
  /** How it goes, in the card's lowest line, until something else is to be said. */
  vdModeText: string;
}

/** The card of a tool, with what this tool knows besides. */
export type ToolNode<Own extends object = object> = Card<ToolFields & Own>;

export function isToolNode(node: CanvasNode | null | undefined): node is ToolNode {
  return node?.vdType === 'tool' && 'vdPreviewHeight' in node;
}

/** The node whose picture the card shows, which can be merged into a card; undefined while there is none. */
export function sourceOf({ vdSourceId, vdToolKind }: Pick<ToolFields, 'vdSourceId' | 'vdToolKind'>) {
  const [given] = picturesGiven(presentNode(vdSourceId));
  if (!given || !toolOf(vdToolKind)?.withoutMarks) return given;
  const cameras = camerasGiven(given);
  return (cameras.find(({ picture }) => picture.vdId === given.vdSourceId) ?? cameras[0])?.picture;
}

/** What the user is told while the node that the card is connected to has no picture yet; empty without such a node. */
export function saidOfSource(card: Pick<ToolFields, 'vdSourceId' | 'vdToolKind'>): string {
  const from = sourceOf(card) ? undefined : presentNode(card.vdSourceId);
  return from ? `「${from.vdLabel || '来源节点'}」还没有结果，请先生成` : '';
}
