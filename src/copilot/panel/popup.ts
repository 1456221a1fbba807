import './popup.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { openLayer } from '../../shell/keys/layers';
import { walkWithArrows } from '../../shell/keys/walk-with-arrows';

interface PopupEntry {
  label: string;
  /** Below it, in small letters. */
  detail?: string;
  /** Whether it is the chosen one, where one of them is. */
  isOn?: boolean;
  run(): unknown;
}

interface Popup {
  id: string;
  label: string;
  entries: readonly PopupEntry[];
  /** What stands there without any. */
  empty?: string;
  /** Where it opens from its button. */
  side: 'above' | 'below';
}

const GAP = 6;

let open: { id: string; close: () => void } | null = null;

/** Opens a small menu at a button, within the panel that this stands in; at its own button, it closes it. */
export function togglePopup(button: HTMLElement, { id, label, entries, empty, side }: Popup): void {
  const isOwn = open?.id === id;
  closePopup();
  const panel = button.closest('aside');
  if (isOwn || !panel) return;
  const element = document.createElement('div');
  element.id = id;
  element.className = 'menu copilot-popup';
  element.role = 'menu';
  element.ariaLabel = label;
  element.tabIndex = -1;
  const take = ({ run }: PopupEntry) => {
    closePopup();
    run();
  };
  const content = (entry: PopupEntry): TemplateResult => html`
    <button type="button" role=${entry.isOn === undefined ? 'menuitem' : 'menuitemradio'} aria-checked=${entry.isOn ?? nothing} @click=${() => take(entry)}>
      <span>${entry.label}</span>${entry.detail ? html`<small>${entry.detail}</small>` : nothing}
    </button>
  `;
  render(entries.length ? entries.map(content) : html`<p>${empty}</p>`, element);
  panel.append(element);
  placeAt(element, button, panel, side);
  walkWithArrows(element);
  button.ariaExpanded = 'true';
  const letGo = openLayer({ element, kind: 'menu', opener: button, close: closePopup });
  open = {
    id,
    close() {
      button.ariaExpanded = 'false';
      element.remove();
      letGo();
    },
  };
  const byKey = button.matches(':focus-visible');
  const chosen = element.querySelector<HTMLElement>('[aria-checked="true"]') ?? element.querySelector('button');
  ((byKey && chosen) || element).focus();
}

/** Down opens the menu of the button that has the keys, as it does for lists. */
export function openByArrow(event: KeyboardEvent): void {
  const { key, target } = event;
  if (key !== 'ArrowDown' || !(target instanceof HTMLElement) || target.ariaHasPopup !== 'menu') return;
  event.preventDefault();
  target.click();
}

export function closePopup(): void {
  const closing = open;
  open = null;
  closing?.close();
}

/** On whole pixels, and never beyond the panel. */
function placeAt(element: HTMLElement, button: HTMLElement, panel: HTMLElement, side: Popup['side']): void {
  const [at, area] = [button.getBoundingClientRect(), panel.getBoundingClientRect()];
  const left = Math.min(at.left - area.left, area.width - element.offsetWidth - 12);
  element.style.left = `${Math.max(12, Math.round(left))}px`;
  if (side === 'below') element.style.top = `${Math.round(at.bottom - area.top + GAP)}px`;
  else element.style.bottom = `${Math.round(area.bottom - at.top + GAP)}px`;
}
