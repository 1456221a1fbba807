import type { CanvasNode } from '../stage/canvas-node';
import { nodeKind } from '../stage/node-kinds';
import type { PortType } from '../stage/port-types';
import { getNodeDef } from './core';

type Asked = CanvasNode | null | undefined;

/** Whether the node takes part in the graph: only then it gets ports. */
export function graphNodeEligible(node: Asked): boolean {
  const def = getNodeDef(node?.vdType);
  return !!def && def.inputs.length + def.outputs.length > 0;
}

/** Whether the port on the node's left is shown. */
export function graphNodeHasInput(node: Asked): boolean {
  return getNodeDef(node?.vdType)?.inputs.length !== 0;
}

/** Whether the port on the node's right is shown. */
export function graphNodeHasOutput(node: Asked): boolean {
  return getNodeDef(node?.vdType)?.outputs.length !== 0;
}

/** The port types that the node offers in one direction, each once. */
export function graphNodePortTypes(node: Asked, direction: string): PortType[] {
  const def = getNodeDef(node?.vdType);
  if (!node || !def) return [];
  const kind = nodeKind(node.vdType)?.graph;
  const [ports, own] =
    direction === 'in' ? [def.inputs, kind?.inputTypes?.(node)] : [def.outputs, kind?.outputTypes?.(node)];
  return typesOf(ports).filter((type) => own?.includes(type) ?? true);
}

/** Whether the node can feed an input that takes pictures. */
export function isMediaConnectionSource(node: Asked): boolean {
  if (!node) return false;
  return !!nodeKind(node.vdType)?.graph?.feedsMedia || node.getClassName() === 'Image';
}

function typesOf(ports: ReadonlyArray<{ type: PortType }>): PortType[] {
  return [...new Set(ports.map((port) => port.type))];
}
