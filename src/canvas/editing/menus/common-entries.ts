import { runCommand } from '../../../shell/keys/commands';
import type { NodeEntry } from '../../stage/menu/offers';
import type { CanvasNode } from '../../stage/node-kinds';
import { nodeIndex } from '../../stage/node-list';
import { say } from '../../stage/say';
import { focusNode } from '../../stage/view/fitting';
import { select } from '../selection/selection';

/** Shows the node that this one was made from. */
export function sourceEntry(node: CanvasNode): NodeEntry {
  const run = () => {
    const source = nodeIndex.get(node.vdSourceId ?? '');
    if (!source) {
      say('来源图已不存在', true);
      return;
    }
    select(source.sceneNode);
    focusNode(source);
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
