/*
 * Makes the cards of failed pictures known to the canvas: their kind, their badge and their menu.
 */
import { registerNodeMenu } from '../../canvas/engine/menu/offers';
import { registerNodeKind } from '../../canvas/engine/node-kinds';
import { linkEntry } from '../../canvas/nodes/lineage/link-entries';
import { deleteEntry, sourceEntry } from '../../canvas/nodes/menus/common-entries';
import { errorKind } from '../errors/error-kind';
import { isErrorNode } from '../errors/error-node';
import { startGenBadge } from '../errors/gen-badge';
import { retryErrorNode } from './retry';

/** Pictures that have not come leave a card, by which they can be made again. */
export function startErrorCards(): void {
  registerNodeKind(errorKind);
  startGenBadge();
  // The menu is registered by kind but hands over a general node, so `run` checks that it is an
  // error node before it retries; for others nothing is ordered.
  registerNodeMenu([errorKind.type], (node) => [
    sourceEntry(node),
    linkEntry(node, ['generation'], { name: '生成' }),
    { section: 'anew', id: 'retry', label: '重试生成', run: () => isErrorNode(node) && retryErrorNode(node) },
    deleteEntry(node, '删除失败占位框'),
  ]);
}
