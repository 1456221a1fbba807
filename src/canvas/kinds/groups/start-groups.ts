/*
 * Makes merged cards known to the canvas: their node kind, a command on Q with its shortcut entry
 * and key hint, and a menu on the card. Key and menu take different routes. The command runs
 * `toggleCollapseSelection` with no node of its own, while the menu entries are built for one card
 * and act on that card.
 */
import { html } from 'lit-html';
import { registerCommand } from '../../../shell/keys/commands';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { deleteEntry } from '../../editing/menus/common-entries';
import { registerAbsentEnds } from '../../graph/absent-ends';
import { registerKeyHint } from '../../stage/input/key-hints';
import { registerNodeMenu } from '../../stage/menu/menu-offers';
import { registerMergedNodes } from '../../stage/merged-nodes';
import { registerNodeKind } from '../../stage/node-kinds';
import { toggleCollapseSelection } from './collapse';
import { expandCollapsedCard } from './expand';
import { groupKind } from './group-kind';
import { forgetForMembers, groupOf, isGroupNode, keepForMembers, MERGED_NODES } from './group-node';

/** Lets the user merge nodes into one card, and expand it again. */
export function startGroups(): void {
  registerNodeKind(groupKind);
  registerMergedNodes(MERGED_NODES);
  registerAbsentEnds({ holder: groupOf, keep: keepForMembers, forget: forgetForMembers });
  registerCommand({
    id: 'collapse',
    label: '合并 / 展开节点',
    keys: ['Q', 'Shift+Q'],
    once: true,
    run: toggleCollapseSelection,
  });
  // Tied to the command above by its id, so the two must change together.
  registerShortcut({
    command: 'collapse',
    section: 'arranging',
    before: 'fit',
    keys: html`<kbd>Q</kbd>（多选合并；选中合并卡时展开）`,
  });
  registerKeyHint({ section: 'arranging', keys: html`<kbd>Q</kbd>`, text: '合并 / 展开' });
  // A node that fails `isGroupNode` makes the expand entry do nothing.
  registerNodeMenu([groupKind.type], (card) => [
    { section: 'node', id: 'expand', label: '展开合并节点', run: () => isGroupNode(card) && expandCollapsedCard(card) },
    deleteEntry(card, '删除合并节点'),
  ]);
}
