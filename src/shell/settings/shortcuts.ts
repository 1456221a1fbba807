import { html, type TemplateResult } from 'lit-html';
import { command } from '../keys/commands';
import { keyCaps } from '../keys/key-text';
import { inSections, type Placed } from '../list-sections';

const SECTIONS = ['view', 'projects', 'drawers', 'importing', 'selecting', 'arranging', 'editing', 'help'] as const;

/** A row of the table of shortcuts. It shows a command, or what the hand does besides keys. */
interface Shortcut extends Placed<(typeof SECTIONS)[number]> {
  command?: string;
  /** What it does, where the row says it in other words than the command. */
  action?: string;
  /** What to press, each key as a `<kbd>` and a plus before words as a `<span>`, where there is more to say than the command's first keys. */
  keys?: TemplateResult;
}

const SHORTCUT_DEFS: Shortcut[] = [];

/** Adds a row to the shortcut sheet and to the settings' page of shortcuts. */
export function registerShortcut(shortcut: Shortcut): void {
  SHORTCUT_DEFS.push(shortcut);
}

/** Every row that has been registered, as a table. */
export function shortcutTable(): TemplateResult {
  return html`
    <table class="shortcuts">
      <tbody>
        ${inSections(SECTIONS, SHORTCUT_DEFS).flat().map(row)}
      </tbody>
    </table>
  `;
}

function row({ command: id = '', action = command(id)?.label, keys = keyCaps(id) }: Shortcut): TemplateResult {
  return html`<tr><th scope="row">${action}</th><td>${keys}</td></tr>`;
}
