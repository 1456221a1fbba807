import type { Card } from '../../canvas/cards/card';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { DESIGN_MODE_VISUAL } from './design-modes';
import type { GeneratorParams } from './generator-params';

/** Parameters that several generators share. What they do not say, each generator has by itself. */
export type ParamNode = Card<{ vdParams: Partial<GeneratorParams>; vdLabel: string }>;

export function isParamNode(node: CanvasNode): node is ParamNode {
  return node.vdType === 'param';
}

export function paramTitle({ designMode }: Partial<GeneratorParams>): string {
  return designMode === DESIGN_MODE_VISUAL ? '视觉平面参数' : '参数控制';
}
