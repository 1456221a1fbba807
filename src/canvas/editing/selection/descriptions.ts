import { joined } from '../../../shell/texts';
import type { CanvasNode } from '../../stage/canvas-node';
import { nodeKind } from '../../stage/node-kinds';
import type { NodeDescription } from '../../stage/node-looks';

/** What a node is, in words; with `full`, all that is known of it. Empty for no node. */
export function describeNode(node: CanvasNode | null | undefined, full = false): string {
  if (!node) return '';
  const { short, full: all = short } = description(node);
  return full ? all : short;
}

/** What a node is, in words as short as the status bar wants them. */
export function compactSelectionLabel(node: CanvasNode | null | undefined): string {
  if (!node) return '对象';
  const { short, compact = short } = description(node);
  return compact;
}

export function description(node: CanvasNode): NodeDescription {
  const { words, pictures } = nodeKind(node.vdType) ?? {};
  if (words) return words.describe(node);
  const { width, height } = pictures?.fullSize?.(node) ?? node.size();
  const size = width && height ? `${Math.round(width)}×${Math.round(height)}` : '';
  return { short: joined(node.vdLabel || '对象', size) };
}
