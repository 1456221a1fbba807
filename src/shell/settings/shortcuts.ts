import { html, type TemplateResult } from 'lit-html';

/** A row of the table of shortcuts. The keys themselves are bound elsewhere. */
export interface Shortcut {
  /** The row's position in the whole table. */
  place: number;
  action: string;
  /** What to press, each key as a `<kbd>`. */
  keys: TemplateResult;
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
        ${inOrder.map(({ action, keys }) => html`<tr><th scope="row">${action}</th><td>${keys}</td></tr>`)}
      </tbody>
    </table>
  `;
}
