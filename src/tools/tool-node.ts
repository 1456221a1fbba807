import type { Card } from '../canvas/cards/card';
import type { CanvasNode } from '../canvas/stage/canvas-node';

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
  /** Of several pictures that come from there, the one on which the user has drawn. */
  vdDrawnOnId: string;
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
