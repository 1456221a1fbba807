import { html, render } from 'lit-html';
import { type Dialog, openDialog } from '../dialogs';
import { icon } from '../icons';
import { shortcutTable } from './shortcuts';

let sheet: Dialog | undefined;

export function openShortcutSheet(): void {
  if (sheet) return;
  sheet = openDialog({
    width: 560,
    onBackdrop: close,
    onEscape: close,
    content: html`
      <button class="icon-button dialog-close" type="button" title="关闭" aria-label="关闭" @click=${close}>
        ${icon('close', 16)}
      </button>
      <h2>快捷键速查</h2>
      <p>图标悬停提示会显示对应快捷键；用到哪条记哪条，不必全背</p>
      <div id="help-keys" tabindex="0" aria-label="快捷键">${shortcutTable()}</div>
    `,
  });
  sheet.element.id = 'help-mask';
  // The arrow keys scroll the table.
  sheet.element.querySelector<HTMLElement>('#help-keys')?.focus();
}

/** The key that opens the sheet on the canvas closes it again; while it is open, the canvas has no keys. */
export function startShortcutSheet(): void {
  addEventListener('keydown', (event) => {
    if (!sheet || event.key !== '?') return;
    event.preventDefault();
    close();
  });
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
