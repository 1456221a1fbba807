/*
 * Registers the shell's settings pages, one shortcut row and the menu entries that lead to them.
 * Pages are handed over as functions and filled when shown, while each menu entry carries its own
 * id, label and action.
 */
import { html } from 'lit-html';
import { registerUserMenuItem } from '../chrome/user-menu';
import { renderAboutPage } from './about-page';
import { renderAccountPage, startAccountPage } from './account-page';
import { renderInterfacePage } from './interface-page';
import { openSettings, registerSettingsPage } from './pages';
import { openShortcutSheet, renderShortcutsPage, startShortcutSheet } from './shortcut-sheet';
import { registerShortcut } from './shortcuts';

/** Puts the settings and the shortcut sheet into the user menu, with the pages that are the shell's own. */
export function startSettings(): void {
  registerSettingsPage({ id: 'interface', place: 1, label: '通用 · 界面', render: renderInterfacePage });
  registerSettingsPage({ id: 'account', place: 2, label: '账号', render: renderAccountPage });
  registerSettingsPage({ id: 'shortcuts', place: 4, label: '快捷键', render: renderShortcutsPage });
  registerSettingsPage({ id: 'about', place: 8, label: '关于', render: renderAboutPage });
  // Lets the account page redraw itself when the picture changes while it is on show.
  startAccountPage();

  // This row names no command, so it brings its own words and keys.
  registerShortcut({ place: 27, action: '快捷键速查', keys: html`<kbd>?</kbd>` });
  startShortcutSheet();

  registerUserMenuItem({
    id: 'um-help',
    place: 11,
    icon: 'keyboard',
    label: '快捷键',
    hint: '?',
    run: openShortcutSheet,
  });
  registerUserMenuItem({
    id: 'um-avatar',
    place: 20,
    icon: 'account',
    label: '更换头像',
    // Leads to the account page, where the portraits and the upload button are.
    run: () => openSettings('account'),
  });
  // Names no page, so the settings open at the one seen last.
  registerUserMenuItem({ id: 'um-settings', place: 21, icon: 'settings', label: '设置', run: () => openSettings() });
}
