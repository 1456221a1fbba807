/*
 * Puts the cards of failed pictures on the canvas as a node kind with a menu of their own, whose
 * retry entry hands one card or several to `retryErrorNodes`.
 */
import { linkEntry } from '../../canvas/editing/lineage/link-entries';
import { deleteEntry, sourceEntry } from '../../canvas/editing/menus/common-entries';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { type NodeEntry, registerNodeMenu } from '../../canvas/stage/menu/menu-offers';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { selection } from '../../canvas/stage/selection';
import { errorKind } from '../failed/error-kind';
import { isErrorNode } from '../failed/error-node';
import { startGenBadge } from '../failed/gen-badge';
import { retryErrorNodes } from './retry';

/** Pictures that have not come leave a card, by which they can be made again. */
export function startErrorCards(): void {
  registerNodeKind(errorKind);
  startGenBadge();
  registerNodeMenu([errorKind.type], (node) => [
    sourceEntry(node),
    linkEntry(node, ['generation'], { name: '生成' }),
    retryEntry(node),
    deleteEntry(node, '删除失败占位框'),
  ]);
}

/** With others selected, it is for all of them. */
function retryEntry(node: CanvasNode): NodeEntry {
  const selected = selection();
  // A node outside the selection stands alone. With three failure cards and one other node
  // selected, a menu on one of these cards gives 3, and the label says so.
  const cards = (selected.includes(node) ? selected : [node]).filter(isErrorNode);
  const label = cards.length > 1 ? `重试生成 · 共 ${cards.length} 张` : '重试生成';
  // Runs with the cards counted in the label, even if the selection changes afterwards.
  return { section: 'anew', id: 'retry', label, run: () => retryErrorNodes(cards) };
}
