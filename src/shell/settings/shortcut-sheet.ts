import { html, render } from 'lit-html';
import { closeButton, type Dialog, openDialog } from '../dialogs';
import { command } from '../keys/commands';
import { shortcutTable } from './shortcuts';

let sheet: Dialog | undefined;

/** Shows all shortcuts. The key that opens the sheet closes it again. */
export function openShortcutSheet(): void {
  if (sheet) return;
  sheet = openDialog({
    width: 560,
    onBackdrop: close,
    onEscape: close,
    commands: [{ id: 'close-help', label: '关闭', keys: command('help')?.keys, run: close }],
    content: html`
      ${closeButton(close)}
      <h2>快捷键速查</h2>
      <p>图标悬停提示会显示对应快捷键；用到哪条记哪条，不必全背</p>
      <div id="help-keys" tabindex="0" aria-label="快捷键">${shortcutTable()}</div>
    `,
  });
  sheet.element.id = 'help-mask';
  // The arrow keys scroll the table.
  sheet.element.querySelector<HTMLElement>('#help-keys')?.focus();
}

/** Fills the settings page with the same table. */
export function renderShortcutsPage(body: HTMLElement): void {
  render(
    html`<p class="shortcuts-note">有快捷键的工具图标，鼠标悬停时提示中会直接显示对应按键。</p>${shortcutTable()}`,
    body,
  );
}

function close(): void {
  sheet?.close();
  sheet = undefined;
}
