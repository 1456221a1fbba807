import { html, nothing, render, type TemplateResult } from 'lit-html';
import { onEnter } from '../entering';
import { icon } from '../icons';
import { canRun, command, followCommands, runCommand } from '../keys/commands';
import { keyText } from '../keys/key-text';
import { openLayer } from '../keys/layers';
import { walkWithArrows } from '../keys/walk-with-arrows';
import { inSections, type Placed } from '../list-sections';
import { hide, isShown, part, show } from '../page-elements';
import { account } from '../session';
import { positionUserMenu, scheduleCanvasAvatarPosition } from './canvas-avatar';

/** Entries of the second one share the row below the line. */
const SECTIONS = ['list', 'foot'] as const;

/** An entry of the menu that the canvas avatar opens. All that it says and does is its command's. */
interface UserMenuItem extends Placed<(typeof SECTIONS)[number]> {
  /** The entry's element id is made of it: `um-export`. */
  command: string;
  /** A short word at the right edge, where the command has no keys. */
  hint?: string;
}

const items = new Map<string, UserMenuItem>();
let menu: HTMLElement | undefined;

/** Takes the keys from the open menu again. */
let letGo = () => {};

/** Puts a command into the menu. */
export function registerUserMenuItem(item: UserMenuItem): void {
  items.set(item.command, item);
  drawUserMenu();
}

export function startUserMenu(): void {
  menu = part('user-menu', HTMLElement);
  walkWithArrows(menu);
  // Tab goes on from the avatar.
  menu.addEventListener('keydown', ({ key }) => key === 'Tab' && close());
  avatarElement().addEventListener('click', toggle);
  onEnter(drawUserMenu);
  followCommands(drawUserMenu);
  drawUserMenu();
}

function drawUserMenu(): void {
  if (!menu) return;
  const [list = [], foot = []] = inSections(SECTIONS, [...items.values()]);
  const signedIn = account();
  render(
    html`
      <p id="um-name">${signedIn ? `${signedIn.name} · 已登录` : '账号'}</p>
      ${list.map(entry)}
      ${foot.length > 0 ? html`<hr />${foot.map(entry)}` : nothing}
    `,
    menu,
  );
}

function entry({ command: id, section, hint }: UserMenuItem): TemplateResult | typeof nothing {
  const shown = command(id);
  if (!shown) return nothing;
  const choose = () => {
    close();
    runCommand(id);
  };
  const note = keyText(shown) || hint;
  return html`
    <button
      id="um-${id}"
      class=${section === 'foot' ? 'half' : ''}
      type="button"
      role="menuitem"
      ?disabled=${!canRun(shown)}
      @click=${choose}
    >
      ${icon(shown.icon ?? 'info', 17)}<span>${shown.menuLabel ?? shown.label}</span>${note ? html`<small>${note}</small>` : nothing}
    </button>
  `;
}

function toggle({ detail }: MouseEvent): void {
  const byKey = detail === 0;
  if (!byKey) avatarElement().blur();
  if (isShown('user-menu')) {
    close();
    return;
  }
  drawUserMenu();
  show('user-menu');
  letGo = openLayer({ element: part('user-menu', HTMLElement), kind: 'menu', opener: avatarElement(), close });
  positionUserMenu();
  scheduleCanvasAvatarPosition(120);
  // After a click the menu itself takes the keys, and no entry looks chosen.
  (byKey ? menu?.querySelector('button') : menu)?.focus();
}

function close(): void {
  letGo();
  hide('user-menu');
}

function avatarElement(): HTMLElement {
  return part('tb-user', HTMLElement);
}
