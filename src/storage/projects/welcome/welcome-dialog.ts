import type { TemplateResult } from 'lit-html';
import { type Dialog, openDialog } from '../../../shell/dialogs';

let open: { dialog: Dialog; content: () => TemplateResult } | null = null;

/** Opens the welcome dialog, in the place of one that is open. */
export function showWelcome(content: () => TemplateResult): HTMLElement {
  closeWelcome();
  const dialog = openDialog({ width: 760, onEscape: closeWelcome, content: content() });
  dialog.element.id = 'welcome-mask';
  document.documentElement.classList.add('welcoming');
  open = { dialog, content };
  return dialog.element;
}

/** Draws the dialog anew; nothing happens while it is closed. */
export function updateWelcome(): void {
  open?.dialog.update(open.content());
}

export function closeWelcome(): void {
  open?.dialog.close();
  document.documentElement.classList.remove('welcoming');
  open = null;
}
