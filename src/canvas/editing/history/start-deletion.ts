/*
 * Registers the command that deletes the selection as an undoable step, with its keys, and the
 * entry that shows them among the shortcuts.
 */
import { html } from 'lit-html';
import { registerCommand } from '../../../shell/keys/commands';
import { keyCaps } from '../../../shell/keys/key-text';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { selection } from '../../stage/selection';
import { deleteSelectionReversible } from './deletion';

/** Lets the user delete what is selected. */
export function startDeletion(): void {
  registerCommand({
    id: 'delete',
    label: '删除',
    // Whoever has just picked several holds Ctrl still.
    keys: ['Delete', 'Backspace', 'Ctrl+Delete', 'Ctrl+Backspace'],
    // With an empty selection there is nothing to delete, and the command does not apply.
    when: () => selection().length > 0,
    run: deleteSelectionReversible,
  });
  registerShortcut({
    section: 'editing',
    before: 'undo',
    action: '删除选中',
    keys: html`${keyCaps('delete')} / ${keyCaps('delete', 1)}`,
  });
}
