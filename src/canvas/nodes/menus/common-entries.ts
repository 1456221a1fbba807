/*
 * Builds menu entries that several kinds of node share. What an entry does is looked up when it is
 * chosen, not when the menu is built.
 */
import { runCommand } from '../../../shell/keys/commands';
import type { PlacedEntry } from '../../engine/menu/offers';
import type { CanvasNode } from '../../engine/node-kinds';
import { nodeIndex } from '../../engine/node-list';
import { say } from '../../engine/say';
import { focusNode } from '../../engine/view/fitting';
import { select } from '../selection/selection';

/** Shows the node that this one was made from. */
export function sourceEntry(node: CanvasNode): PlacedEntry {
  const run = () => {
    // The source can have been deleted since this node was made, so the id alone does not promise
    // a node.
    const source = nodeIndex.get(node.vdSourceId ?? '');
    if (!source) {
      say('来源图已不存在', true);
      return;
    }
    select(source.sceneNode);
    focusNode(source);
  };
  return { place: 10, id: 'source', label: '定位来源图', when: !!node.vdSourceId, run };
}

/** Deletes the node alone, whatever else is selected. */
export function deleteEntry(node: CanvasNode, label: string): PlacedEntry {
  const run = () => {
    // The delete command works on the selection, so the node must be the only one selected first.
    select(node);
    runCommand('delete');
  };
  return { place: 90, id: 'delete', label, run };
}
