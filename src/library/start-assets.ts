/*
 * Offers saving the selection as a workflow by command, shortcut and the menu of collapsed cards,
 * then starts the library drawer and publishes the library's window members. The ways of saving
 * meet in the one registered command.
 */
import { select } from '../canvas/editing/selection/selection';
import { registerNodeMenu } from '../canvas/stage/menu/menu-offers';
import { registerCommand, runCommand } from '../shell/keys/commands';
import { registerShortcut } from '../shell/settings/shortcuts';
import { startLibraryDrawer } from './drawer/library-drawer';
import { saveCurrentWorkflow } from './saving/save-workflow';
import { publishLibrary } from './window-objects';

/** Lets the user keep workflows, recipes and pictures for other projects. */
export function startAssets(): void {
  registerCommand({
    id: 'save-workflow',
    label: '保存为工作流',
    menuLabel: '保存为工作流…',
    icon: 'workflow',
    keys: ['Shift+G'],
    once: true,
    run: saveCurrentWorkflow,
  });
  registerShortcut({ command: 'save-workflow', section: 'arranging', after: 'collapse' });
  registerNodeMenu(['collapsed'], (card) => [
    {
      section: 'node',
      id: 'workflow',
      label: '保存为工作流…',
      icon: 'workflow',
      run() {
        // The command is given no card and works on the selection, so the card has to be selected
        // before it runs.
        select(card);
        runCommand('save-workflow');
      },
    },
  ]);
  startLibraryDrawer();
  publishLibrary();
}
