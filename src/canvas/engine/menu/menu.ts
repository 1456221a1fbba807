import './menu.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { walkWithArrows } from '../../../shell/chrome/walk-with-arrows';
import { guarded } from '../../../shell/guarded';
import { type IconName, icon, menuIcon } from '../../../shell/icons';
import { firstLetter } from '../../../shell/keys/first-letter';
import { openLayer } from '../../../shell/keys/layers';
import { followClear } from '../clearing';
import { wrap } from '../stage';

/** An entry as it stands in an open menu: whoever opens one works out its words from the state of that moment. */
export interface MenuEntry {
  /** What it does, in a word. Known ones bring their glyph. */
  id: string;
  label: string;
  /** In place of the glyph that goes with `id`. */
  icon?: IconName;
  /** The keys that do the same. */
  keys?: string;
  /** It stands there greyed out, and `tip` says what it waits for. */
  isDisabled?: boolean;
  tip?: string;
  /** The menu has closed by then. A failure, thrown or awaited, is told to the user. */
  run(): unknown;
}

interface MenuOptions {
  /** The attribute in which each button has its entry's `id`. */
  attribute?: 'data-a' | 'data-node' | 'data-up';
  /** The first entry is chosen already, so that Enter runs it. */
  byKey?: boolean;
  /** The button that opens the menu, and closes it again. */
  opener?: HTMLElement;
}

/** Between the menu and the edges of the canvas. */
const MARGIN = 8;

let menu: HTMLElement | undefined;

/** Takes the keys from the open menu again. */
let letGo = () => {};
let openedBy: HTMLElement | undefined;

/**
 * Opens the canvas's menu at a point of the page, in place of the one that is open. `'line'` parts two groups of entries.
 * Labels are text, wherever they come from.
 */
export function placeCtx(
  clientX: number,
  clientY: number,
  entries: readonly (MenuEntry | 'line')[],
  { attribute = 'data-a', byKey = false, opener }: MenuOptions = {},
): void {
  const isSecondPress = opener && opener === openedBy;
  hideCtx();
  if (isSecondPress) return;
  openedBy = opener;
  menu ??= newMenu();
  render(
    entries.map((entry) => (entry === 'line' ? html`<hr class="sep" />` : entryButton(entry, attribute))),
    menu,
  );
  menu.classList.remove('hidden');
  menu.scrollTop = 0;
  const area = wrap().getBoundingClientRect();
  const within = (wanted: number, most: number) => `${Math.max(MARGIN, Math.min(wanted, most - MARGIN))}px`;
  menu.style.left = within(clientX - area.left, area.width - menu.offsetWidth);
  menu.style.top = within(clientY - area.top, area.height - menu.offsetHeight);
  letGo = openLayer({ element: menu, kind: 'menu', opener: opener ?? null, close: hideCtx });
  (byKey ? menu.querySelector('button') : menu)?.focus();
}

export function hideCtx(): void {
  letGo();
  letGo = () => {};
  openedBy = undefined;
  menu?.classList.add('hidden');
}

function newMenu(): HTMLElement {
  const element = document.createElement('div');
  Object.assign(element, { id: 'ctxmenu', className: 'menu', tabIndex: -1, role: 'menu', ariaLabel: '画布菜单' });
  wrap().append(element);
  walkWithArrows(element);
  element.addEventListener('keydown', chooseByKey);
  // One entry is chosen at a time, by pointer or by key.
  element.addEventListener('pointermove', ({ target }) => {
    const button = target instanceof Element ? target.closest('button') : null;
    (button ?? element).focus({ preventScroll: true });
  });
  element.addEventListener('pointerleave', () => element.focus());
  element.addEventListener('contextmenu', (event) => event.preventDefault());
  followClear(hideCtx);
  return element;
}

function entryButton(entry: MenuEntry, attribute: string): TemplateResult {
  const { id, label, icon: glyph = menuIcon(id), keys, isDisabled = false, tip } = entry;
  const idIn = (name: string) => (name === attribute ? id : nothing);
  return html`<button
    type="button"
    role="menuitem"
    data-a=${idIn('data-a')}
    data-node=${idIn('data-node')}
    data-up=${idIn('data-up')}
    title=${tip ?? nothing}
    aria-disabled=${isDisabled || nothing}
    @click=${() => {
      if (isDisabled) return;
      hideCtx();
      void guarded(entry.run);
    }}
  >
    <span class="ctx-ic">${glyph ? icon(glyph) : nothing}</span>
    <span class="ctx-label">${label}</span>
    ${keys ? html`<span class="ctx-key">${keys}</span>` : nothing}
  </button>`;
}

/** A letter goes on to the next entry that begins with it. Tab leaves the menu. */
function chooseByKey(event: KeyboardEvent): void {
  const { key, ctrlKey, altKey, metaKey, currentTarget } = event;
  if (key === 'Tab') hideCtx();
  if (key.length !== 1 || ctrlKey || altKey || metaKey || !(currentTarget instanceof HTMLElement)) return;
  const buttons = [...currentTarget.querySelectorAll('button')];
  const here = buttons.findIndex((button) => button.matches(':focus'));
  const wanted = [...buttons.slice(here + 1), ...buttons.slice(0, here + 1)].find(
    (button) => firstLetter(button.querySelector('.ctx-label')?.textContent ?? '') === key.toLowerCase(),
  );
  wanted?.focus();
}
