import { linkEntry } from '../../canvas/editing/lineage/link-entries';
import { deleteEntry, sourceEntry } from '../../canvas/editing/menus/common-entries';
import { registerNodeMenu } from '../../canvas/stage/menu/offers';
import { registerNodeKind } from '../../canvas/stage/node-kinds';
import { errorKind } from '../failed/error-kind';
import { isErrorNode } from '../failed/error-node';
import { startGenBadge } from '../failed/gen-badge';
import { retryErrorNode } from './retry';

/** Pictures that have not come leave a card, by which they can be made again. */
export function startErrorCards(): void {
  registerNodeKind(errorKind);
  startGenBadge();
  registerNodeMenu([errorKind.type], (node) => [
    sourceEntry(node),
    linkEntry(node, ['generation'], { name: '生成' }),
    { section: 'anew', id: 'retry', label: '重试生成', run: () => isErrorNode(node) && retryErrorNode(node) },
    deleteEntry(node, '删除失败占位框'),
  ]);
}
