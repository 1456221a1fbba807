import { runCommand } from '../../../shell/keys/commands';
import { standInFor } from '../../graph/absent-ends';
import type { CanvasNode } from '../../stage/canvas-node';
import type { NodeEntry } from '../../stage/menu/menu-offers';
import { nodeById } from '../../stage/node-list';
import { say } from '../../stage/say';
import { focusCanvasNode } from '../../stage/view/fitting';
import { select } from '../selection/selection';

/** Shows the node that this one was made from, or what stands in its place. */
export function sourceEntry(node: CanvasNode): NodeEntry {
  const run = () => {
    const id = node.vdSourceId ?? '';
    const source = nodeById(id) ?? standInFor(id);
    if (!source) {
      say('来源图已不存在', true);
      return;
    }
    select(source);
    focusCanvasNode(source);
    if (source.vdId !== id) say('来源图在这张合并节点里 · 双击展开');
  };
  return { section: 'node', id: 'source', label: '定位来源图', when: !!node.vdSourceId, run };
}

/** Deletes the node alone, whatever else is selected. */
export function deleteEntry(node: CanvasNode, label: string): NodeEntry {
  const run = () => {
    select(node);
    runCommand('delete');
  };
  return { section: 'delete', id: 'delete', label, run };
}
