import type { CanvasNode } from '../../canvas/engine/node-kinds';
import type { Card } from '../../canvas/nodes/cards/card';
import type { GeneratorParams } from './generator-params';

/** Parameters that several generators share. What they do not say, each generator has by itself. */
export type ParamNode = Card<{ vdParams: Partial<GeneratorParams>; vdLabel: string }>;

export function isParamNode(node: CanvasNode): node is ParamNode {
  return node.vdType === 'param';
}
