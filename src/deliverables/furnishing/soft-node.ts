import type { Card } from '../../canvas/cards/card';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import type { SoftConfig } from './items';

/** Holds the furnishing of a room, and hands it on to books. */
export type SoftNode = Card<{ vdSoft: SoftConfig }>;

export function isSoftNode(node: CanvasNode | null | undefined): node is SoftNode {
  return node?.vdType === 'soft';
}
