/*
 * Makes Ctrl+D run duplicateSelection: one call registers the command, the next lists it by its id
 * among the editing shortcuts, before undo.
 */
import { registerCommand } from '../../../shell/keys/commands';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { duplicateSelection } from './duplicate';

/** Lets the user copy nodes within their project. */
export function startCopies(): void {
  registerCommand({ id: 'duplicate', label: '快速复制节点', keys: ['Ctrl+D'], once: true, run: duplicateSelection });
  registerShortcut({ command: 'duplicate', section: 'editing', before: 'undo' });
}
