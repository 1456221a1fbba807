import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { isToolNode, type ToolNode } from '../tool-node';

export interface AnswerFields {
  /** The last answer. */
  vdToolResult: string;
  /** Why there was none the last time; it is not stored. */
  vdFailedAnswer: string;
}

/** A card that holds what a model has said about its picture. */
export type AnswerNode = ToolNode<AnswerFields>;

export function isAnswerNode(node: CanvasNode | null | undefined): node is AnswerNode {
  return isToolNode(node) && 'vdToolResult' in node;
}
