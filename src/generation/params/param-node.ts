import type Konva from 'konva';
import type { CanvasNode, NodeFields } from '../../canvas/engine/node-kinds';
import type { GeneratorParams } from './generator-params';

/** Parameters that several generators share. What they do not say, each generator has by itself. */
export type ParamNode = Konva.Rect & NodeFields & { vdParams: Partial<GeneratorParams>; vdLabel: string };

export function isParamNode(node: CanvasNode): node is ParamNode {
  return node.vdType === 'param';
}
