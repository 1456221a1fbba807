import { graphInputNodeForPort } from '../canvas/graph/connected';
import type { CanvasNode } from '../canvas/stage/node-kinds';
import { generatorInputs } from './inputs';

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
