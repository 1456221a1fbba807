import './popup-menu.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { clamp } from '../../../contract/numbers';
import { guarded } from '../../../shell/guarded';
import { type IconName, icon, menuIcon } from '../../../shell/icons';
import { firstLetter } from '../../../shell/keys/first-letter';
import { openLayer } from '../../../shell/keys/layers';
import { walkWithArrows } from '../../../shell/keys/walk-with-arrows';

/** An entry as it stands in an open menu: whoever opens one works out its words from the state of that moment. */
export interface MenuEntry {
  /** What it does, in a word. Known ones bring their glyph. */
  id: string;
  label: string;
  /** In place of the glyph that goes with `id`. */
  icon?: IconName;
  /** The keys that do the same. */
  keys?: string;
  /** What else is to be known of it, in small letters. */
  note?: string;
  /** Of several entries that exclude one another, the one that holds. */
  isChosen?: boolean;
  /** It stands there greyed out, and `tip` says what it waits for. */
  isDisabled?: boolean;
  tip?: string;
  /** The menu has closed by then. A failure, thrown or awaited, is told to the user. */
  run(): unknown;
}

/** What the entries below it are. */
interface MenuHeading {
  heading: string;
}

interface MenuOptions {
  /** The attribute in which each button has its entry's `id`. */
  attribute?: 'data-a' | 'data-node' | 'data-up';
  /** The first entry is chosen already, so that Enter runs it. */
  byKey?: boolean;
  /** The button that opens the menu, and closes it again. */
  opener?: HTMLElement;
}

export interface PopupMenu {
  /**
   * Opens at a point of the page, in place of what it has shown so far. `'line'` parts two groups of entries. Labels are
   * text, wherever they come from.
   */
  open(
    clientX: number,
    clientY: number,
    entries: readonly (MenuEntry | MenuHeading | 'line')[],
    options?: MenuOptions,
  ): void;
  close(): void;
}

/** Between the menu and the edges of its area. */
const MARGIN = 8;

/** A menu that opens wherever it is asked for within `area`, to which it is added. */
export function createPopupMenu(area: HTMLElement, id: string, name: string): PopupMenu {
  const menu = document.createElement('div');
  Object.assign(menu, { id, className: 'menu popup-menu hidden', tabIndex: -1, role: 'menu', ariaLabel: name });
  area.append(menu);
  walkWithArrows(menu);
  menu.addEventListener('keydown', (event) => {
    // It leaves the menu.
    if (event.key === 'Tab') close();
    else chooseByLetter(menu, event);
  });
  // One entry is chosen at a time, by pointer or by key.
  menu.addEventListener('pointermove', ({ target }) => {
    const button = target instanceof Element ? target.closest('button') : null;
    (button ?? menu).focus({ preventScroll: true });
  });
  menu.addEventListener('pointerleave', () => menu.focus());
  menu.addEventListener('contextmenu', (event) => event.preventDefault());

  /** Takes the keys from the open menu again. */
  let letGo = () => {};
  let openedBy: HTMLElement | undefined;

  function close(): void {
    letGo();
    openedBy = undefined;
    menu.classList.add('hidden');
  }

  return {
    open(clientX, clientY, entries, { attribute = 'data-a', byKey = false, opener } = {}) {
      const isSecondPress = opener && opener === openedBy;
      close();
      if (isSecondPress) return;
      openedBy = opener;
      render(
        entries.map((entry) => {
          if (entry === 'line') return html`<hr class="sep" />`;
          if ('heading' in entry) return html`<p class="ctx-heading">${entry.heading}</p>`;
          return entryButton(entry, attribute, close);
        }),
        menu,
      );
      menu.classList.remove('hidden');
      menu.scrollTop = 0;
      const { left, top, width, height } = area.getBoundingClientRect();
      const within = (wanted: number, most: number) => `${clamp(wanted, MARGIN, most - MARGIN)}px`;
      menu.style.left = within(clientX - left, width - menu.offsetWidth);
      menu.style.top = within(clientY - top, height - menu.offsetHeight);
      const takeAway = openLayer({ element: menu, kind: 'menu', opener: opener ?? null, close });
      const isOpen = new AbortController();
      // It would stand somewhere else, or beside the window, and still have all keys.
      for (const change of ['resize', 'blur']) addEventListener(change, close, isOpen);
      letGo = () => {
        isOpen.abort();
        takeAway();
      };
      (byKey ? menu.querySelector('button') : menu)?.focus();
    },
    close,
  };
}

function entryButton(entry: MenuEntry, attribute: string, close: () => void): TemplateResult {
  const { id, label, isChosen, icon: glyph = isChosen ? 'check' : menuIcon(id) } = entry;
  const { keys, note, isDisabled = false, tip } = entry;
  const idIn = (name: string) => (name === attribute ? id : nothing);
  return html`<button
    type="button"
    class=${note ? 'noted' : nothing}
    role=${isChosen === undefined ? 'menuitem' : 'menuitemradio'}
    aria-checked=${isChosen ?? nothing}
    data-a=${idIn('data-a')}
    data-node=${idIn('data-node')}
    data-up=${idIn('data-up')}
    title=${tip ?? nothing}
    aria-disabled=${isDisabled || nothing}
    @click=${() => {
      if (isDisabled) return;
      close();
      void guarded(entry.run);
    }}
  >
    <span class="ctx-ic">${glyph ? icon(glyph) : nothing}</span>
    <span class="ctx-label">${label}${note ? html`<small>${note}</small>` : nothing}</span>
    ${keys ? html`<span class="ctx-key">${keys}</span>` : nothing}
  </button>`;
}

/** Goes on to the next entry that begins with the letter. */
function chooseByLetter(menu: HTMLElement, { key, ctrlKey, altKey, metaKey }: KeyboardEvent): void {
  if (key.length !== 1 || ctrlKey || altKey || metaKey) return;
  const buttons = [...menu.querySelectorAll('button')];
  const here = buttons.findIndex((button) => button.matches(':focus'));
  const wanted = [...buttons.slice(here + 1), ...buttons.slice(0, here + 1)].find(
    (button) => firstLetter(button.querySelector('.ctx-label')?.textContent ?? '') === key.toLowerCase(),
  );
  wanted?.focus();
}
