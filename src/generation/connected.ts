import { graphStore } from '../canvas/graph/open-graph';
import type { CanvasNode } from '../canvas/stage/node-kinds';
import { nodeById } from '../canvas/stage/node-list';
import { generatorInputs } from './inputs';

/** Where a node gets the picture that it works on. */
const MAIN_INPUTS = ['structure', 'image', 'source', 'images'];

/** The nodes that are connected to an input of a node, in the order in which they have been. */
export function graphInputNodesForPort(node: CanvasNode, port: string): CanvasNode[] {
  return connectedTo(node, [port]);
}

export function graphInputNodeForPort(node: CanvasNode, port: string): CanvasNode | undefined {
  return connectedTo(node, [port])[0];
}

/** The node whose picture a node works on. */
export function graphInputSource(node: CanvasNode): CanvasNode | undefined {
  return connectedTo(node, MAIN_INPUTS)[0];
}

/** The words that a tool has found for a picture; empty while it has none. */
export function promptTextFromTool(tool: CanvasNode | null | undefined): string {
  return (tool && generatorInputs().prompt?.(tool)?.trim()) ?? '';
}

/** The room whose materials are connected to a generator; empty without any. */
export function materialConnectionRoom(node: CanvasNode): string {
  const source = graphInputNodeForPort(node, 'material');
  return (source && generatorInputs().materialRoom?.(source)) ?? '';
}

/** What an engine is told of a room's materials; empty when it has none. */
export function materialTextOf(room: string, engineId: string, model = ''): string {
  return (room && generatorInputs().materialText?.(room, engineId, model)) || '';
}

/** The pictures of a room's materials on one sheet, as a data URL; empty when it has none, and when they cannot be had. */
export async function materialSheetOf(room: string): Promise<string> {
  const sheet = room ? generatorInputs().materialSheet?.(room) : undefined;
  return (await sheet?.catch(() => '')) ?? '';
}

function connectedTo({ vdId }: CanvasNode, ports: readonly string[]): CanvasNode[] {
  const { edges, incoming } = graphStore();
  return [...(incoming.get(vdId) ?? [])].flatMap((id) => {
    const edge = edges.get(id);
    return (edge && ports.includes(edge.port) && nodeById(edge.from)) || [];
  });
}
