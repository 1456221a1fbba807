import { html, type TemplateResult } from 'lit-html';
import { command } from '../keys/commands';
import { keyCaps } from '../keys/key-text';

/** A row of the table of shortcuts. It shows a command, or what the hand does besides keys. */
interface Shortcut {
  /** The row's position in the whole table. */
  place: number;
  command?: string;
  /** What it does, where the row says it in other words than the command. */
  action?: string;
  /** What to press, each key as a `<kbd>`, where there is more to say than the command's first keys. */
  keys?: TemplateResult;
}

const SHORTCUT_DEFS = new Map<number, Shortcut>();

/** Adds a row to the shortcut sheet and to the settings' page of shortcuts. */
export function registerShortcut(shortcut: Shortcut): void {
  SHORTCUT_DEFS.set(shortcut.place, shortcut);
}

/** Every row that has been registered, as a table. */
export function shortcutTable(): TemplateResult {
  const inOrder = [...SHORTCUT_DEFS.values()].sort((one, other) => one.place - other.place);
  return html`
    <table class="shortcuts">
      <tbody>
        ${inOrder.map(row)}
      </tbody>
    </table>
  `;
}

function row({ command: id = '', action = command(id)?.label, keys = keyCaps(id) }: Shortcut): TemplateResult {
  return html`<tr><th scope="row">${action}</th><td>${keys}</td></tr>`;
}
