/*
 * Wires the settings into the shell by registering pages, commands, a shortcut row and menu
 * entries. Menu entries and the shortcut row name a command by its id, so label, keys and action
 * are written once, with the command. Nothing is drawn here; a page's `render` runs when it is
 * shown.
 */
import { registerUserMenuItem } from '../chrome/user-menu';
import { registerCommand } from '../keys/commands';
import { renderAboutPage } from './about-page';
import { renderAccountPage, startAccountPage } from './account-page';
import { renderInterfacePage } from './interface-page';
import { openSettings, registerSettingsPage } from './pages';
import { openShortcutSheet, renderShortcutsPage } from './shortcut-sheet';
import { registerShortcut } from './shortcuts';

/** Puts the settings and the shortcut sheet into the user menu, with the pages that are the shell's own. */
export function startSettings(): void {
  // The settings start out with this id as their page, so it is what the first opening shows.
  registerSettingsPage({ id: 'interface', section: 'user', label: '通用 · 界面', render: renderInterfacePage });
  registerSettingsPage({ id: 'account', section: 'user', label: '账号', render: renderAccountPage });
  registerSettingsPage({ id: 'shortcuts', section: 'user', label: '快捷键', render: renderShortcutsPage });
  registerSettingsPage({ id: 'about', section: 'about', label: '关于', render: renderAboutPage });
  startAccountPage();

  registerCommand({
    id: 'help',
    label: '快捷键速查',
    menuLabel: '快捷键',
    icon: 'keyboard',
    keys: ['?', 'Shift+Slash'],
    once: true,
    run: openShortcutSheet,
  });
  registerCommand({ id: 'avatar', label: '更换头像', icon: 'account', run: () => openSettings('account') });
  // Without an id the dialog opens at the page seen last, unlike the command above, which always
  // goes to the account.
  registerCommand({ id: 'settings', label: '设置', icon: 'settings', run: () => openSettings() });
  registerShortcut({ command: 'help', section: 'help' });
  registerUserMenuItem({ command: 'help', section: 'list' });
  registerUserMenuItem({ command: 'avatar', section: 'foot' });
  registerUserMenuItem({ command: 'settings', section: 'foot' });
}
