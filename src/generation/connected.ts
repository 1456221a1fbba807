import { sourcesAt } from '../canvas/graph/connected';
import type { CanvasNode } from '../canvas/stage/canvas-node';
import { say } from '../canvas/stage/say';
import { generatorInputs, type MaterialNames, type SentMaterials } from './inputs';

/** The words that a tool has found for a picture; empty while it has none. */
export function promptTextFromTool(tool: CanvasNode | null | undefined): string {
  return (tool && generatorInputs().prompt?.(tool)?.trim()) ?? '';
}

/** The room whose materials are connected to a generator; empty without any. */
export function materialConnectionRoom(node: CanvasNode): string {
  const [source] = sourcesAt(node, 'material');
  return (source && generatorInputs().materialRoom?.(source)) ?? '';
}

/** The materials that are connected to a generator, in words alone. */
export function materialNamesOf(node: CanvasNode): MaterialNames {
  const room = materialConnectionRoom(node);
  return (room && generatorInputs().materialNames?.(room)) || { text: '', missing: [] };
}

const NO_MATERIALS: SentMaterials = { sheet: '', text: () => '', missing: [] };

/**
 * What goes along of a room's materials: nothing when it has none, or when they cannot be had. The user is told of pictures
 * that cannot be read.
 */
export async function materialsOf(room: string): Promise<SentMaterials> {
  const coming = room ? generatorInputs().materials?.(room) : undefined;
  const materials = (await coming?.catch(() => undefined)) ?? NO_MATERIALS;
  const missing = materials.missing.join('、');
  if (missing) say(`材质参考图读取失败（${missing}），本次生成没有参照它`, true);
  return materials;
}
