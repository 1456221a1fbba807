import { html, nothing, render, type TemplateResult } from 'lit-html';
import { onEnter } from '../entering';
import { guarded } from '../guarded';
import { type IconName, icon } from '../icons';
import { hide, isShown, part, show } from '../page-elements';
import { account } from '../session';
import { positionUserMenu, scheduleCanvasAvatarPosition } from './canvas-avatar';
import { walkWithArrows } from './walk-with-arrows';

/** An entry of the menu that the canvas avatar opens. */
export interface UserMenuItem {
  /** The button's element id: `um-export`. */
  id: string;
  /**
   * Where it stands, counted from the top: export 10 · shortcuts 11 · quick start 12 · versions 13 ·
   * update check 14. From 20 on, entries share the row at the foot: avatar 20 · settings 21.
   */
  place: number;
  icon: IconName;
  label: string;
  /** A short word at the right edge, such as the key that does the same. */
  hint?: string;
  /** Runs once the menu has closed. A failure, thrown or awaited, is told to the user. */
  run(): unknown;
}

const FOOT = 20;

const items = new Map<string, UserMenuItem>();
let menu: HTMLElement | undefined;

/** Puts an entry into the menu, in place of an earlier one with the same id. */
export function registerUserMenuItem(item: UserMenuItem): void {
  items.set(item.id, item);
  drawUserMenu();
}

export function startUserMenu(): void {
  menu = part('user-menu', HTMLElement);
  walkWithArrows(menu);
  menu.addEventListener('keydown', leaveWithKey);
  avatar().addEventListener('click', toggle);
  addEventListener('click', ({ target }) => {
    if (isShown('user-menu') && !(target instanceof Node && menu?.contains(target))) hide('user-menu');
  });
  onEnter(drawUserMenu);
  drawUserMenu();
}

function drawUserMenu(): void {
  if (!menu) return;
  const inOrder = [...items.values()].sort((a, b) => a.place - b.place);
  const foot = inOrder.filter(({ place }) => place >= FOOT);
  const signedIn = account();
  render(
    html`
      <p id="um-name">${signedIn ? `${signedIn.name} · 已登录` : '账号'}</p>
      ${inOrder.filter(({ place }) => place < FOOT).map(entry)}
      ${foot.length > 0 ? html`<hr />${foot.map(entry)}` : nothing}
    `,
    menu,
  );
}

function entry({ id, place, icon: glyph, label, hint, run }: UserMenuItem): TemplateResult {
  const choose = (event: MouseEvent) => {
    event.stopPropagation();
    close();
    void guarded(run);
  };
  return html`
    <button id=${id} class=${place >= FOOT ? 'half' : ''} type="button" role="menuitem" @click=${choose}>
      ${icon(glyph, 17)}<span>${label}</span>${hint ? html`<small>${hint}</small>` : nothing}
    </button>
  `;
}

function toggle(event: MouseEvent): void {
  event.stopPropagation();
  if (isShown('user-menu')) {
    close();
    return;
  }
  show('user-menu');
  positionUserMenu();
  scheduleCanvasAvatarPosition(120);
  // After a click the menu itself takes the keys, and no entry looks chosen.
  const byKey = event.detail === 0;
  (byKey ? menu?.querySelector('button') : menu)?.focus();
}

function leaveWithKey(event: KeyboardEvent): void {
  if (event.key !== 'Escape' && event.key !== 'Tab') return;
  // An open drawer stays: it is the next Escape's.
  if (event.key === 'Escape') event.stopPropagation();
  // Tab goes on from the avatar.
  close();
}

/** Only who works with the keyboard gets the focus back: after a click, the next Space would press the avatar unseen. */
function close(): void {
  const byKey = menu?.querySelector(':focus-visible');
  hide('user-menu');
  if (byKey) avatar().focus();
  else avatar().blur();
}

function avatar(): HTMLElement {
  return part('tb-user', HTMLElement);
}
