import type { Card } from '../../../canvas/cards/card';
import type { CanvasNode } from '../../../canvas/stage/canvas-node';
import type { LayoutConfig } from '../config/layout-config';

/** Holds a proposal book, and shows one of its pages. */
export type LayoutNode = Card<{
  vdLayout: LayoutConfig;
  /** The page that the user has turned to, from 0. While the book has fewer, its last one is shown. */
  vdLayoutDesiredPage: number;
}>;

export const LAYOUT_W = 420;

export function isLayoutNode(node: CanvasNode | null | undefined): node is LayoutNode {
  return node?.vdType === 'layout';
}
