/*
 * Runs the canvas chrome in a real browser, on the page's own markup and styles, and checks where
 * things stand, which classes they carry and where the focus is. The chrome starts once for all
 * tests, so they share one document, one set of commands and one mock behind those commands.
 * Before each test the drawers close, the rail goes left and the window returns to 1120 × 700. The
 * user menu is not reset there, so a test that opens it has to close it again. The expected pixels
 * depend on the stylesheet and on how many buttons the rail holds.
 */
import '../../page/styles/index.css';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import markup from '../../page/index.html?raw';
import { registerCommand } from '../keys/commands';
import { startKeyboard } from '../keys/keyboard';
import { isShown, part } from '../page-elements';
import { openTestDesktop } from '../test-desktop';
import { toast } from '../toast';
import { positionCanvasAvatar } from './canvas-avatar';
import { closeCanvasDrawers, drawerBody, setCanvasDrawer } from './drawers';
import { registerRailButton } from './rail';
import { applyRailPosition, railPosition } from './rail-position';
import { startChrome } from './start-chrome';
import { registerUserMenuItem } from './user-menu';

const run = vi.fn();

beforeAll(async () => {
  openTestDesktop();
  // `middle` is no position, so the start has to read it as `left` and store that in its place,
  // which the check after `startChrome` proves.
  localStorage.setItem('vd_rail_pos', 'middle');
  document.body.innerHTML = new DOMParser().parseFromString(markup, 'text/html').body.innerHTML;
  // While the app has no size, `positionCanvasAvatar` returns before it places anything.
  part('screen-app', HTMLElement).classList.remove('hidden');
  // Whatever glides arrives at once.
  document.documentElement.style.setProperty('--dur-fast', '0s');
  startKeyboard();
  startChrome();
  expect(localStorage.getItem('vd_rail_pos')).toBe('left');

  // These buttons add to the rail's length, and the avatar's expected places follow from that
  // length.
  for (const [id, section] of [
    ['arrange', 'arrange'],
    ['versions', 'view'],
    ['fit', 'view'],
    ['import', 'import'],
  ] as const) {
    registerCommand({ id, label: id, run });
    registerRailButton({ command: id, section });
  }
  registerCommand({ id: 'settings', label: '设置', run });
  registerCommand({ id: 'help', label: '快捷键', run });
  // `settings` is registered first but belongs to `foot`, so `help` is still the menu's first
  // entry.
  registerUserMenuItem({ command: 'settings', section: 'foot' });
  registerUserMenuItem({ command: 'help', section: 'list' });
});

beforeEach(async () => {
  run.mockReset();
  closeCanvasDrawers();
  applyRailPosition('left');
  await page.viewport(1120, 700);
});

const railButton = (id: string) => document.querySelector(`#vd-rail [data-rail="${id}"]`) as HTMLElement;
/**
 * Rail buttons are told by their command, everything else by its id; the theme button has both and
 * answers `theme`.
 */
const focused = () => document.activeElement?.getAttribute('data-rail') ?? document.activeElement?.id;

/** Where an element is on the canvas. */
function spot(id: string): { left: number; top: number } {
  const area = part('canvas-wrap', HTMLElement).getBoundingClientRect();
  const box = part(id, HTMLElement).getBoundingClientRect();
  return { left: box.left - area.left, top: box.top - area.top };
}

// The numbers fit a rail 48 px thick and 274 px long, 12 px from the edge. At the right, the
// avatar's left is 1120 - 12 - 48 = 1060. In the low window there is no room below the column, so
// the avatar goes beside it: 12 + 48 + 12 = 72 at the left, 1060 - 12 - 48 = 1000 at the right.
test.each<[position: string, height: number, avatar: { left: number; top: number }]>([
  ['left', 700, { left: 12, top: 461 }],
  ['right', 700, { left: 1060, top: 461 }],
  ['top', 700, { left: 709, top: 12 }],
  ['bottom', 700, { left: 709, top: 564 }],
  ['left', 450, { left: 72, top: 163 }],
  ['right', 450, { left: 1000, top: 163 }],
])('with the rail at the %s of a window %i high, the avatar stands beside it', async (position, height, avatar) => {
  await page.viewport(1120, height);
  applyRailPosition(position);
  expect(railPosition()).toBe(position);
  positionCanvasAvatar();
  expect(spot('tb-user')).toEqual(avatar);
});

// The panel leaves 1120 - 536 = 584 px, whose middle is 292. A rail 274 px long then starts at 292
// - 137 = 155, and the avatar follows at 155 + 274 + 12 = 441.
test.each(['top', 'bottom'])('at the %s, the widest assistant leaves rail and avatar in reach', (position) => {
  const root = document.documentElement;
  onTestFinished(() => void root.style.removeProperty('--side-panel'));
  root.style.setProperty('--side-panel', '536px');
  applyRailPosition(position);
  positionCanvasAvatar();
  expect([spot('vd-rail').left, spot('tb-user').left]).toEqual([155, 441]);
});

// Nothing here calls `positionCanvasAvatar`; the places are reached in later frames, hence the
// waiting.
test('the avatar follows by itself when the window changes its size', async () => {
  await page.viewport(1400, 900);
  applyRailPosition('right');
  await vi.waitFor(() => expect(spot('tb-user')).toEqual({ left: 1340, top: 561 }));
  await page.viewport(1200, 800);
  await vi.waitFor(() => expect(spot('tb-user')).toEqual({ left: 1140, top: 511 }));
});

test.each(['left', 'right', 'top', 'bottom'])('with the rail at the %s, nothing covers anything else', (position) => {
  part('canvas-noproject', HTMLElement).classList.remove('hidden');
  applyRailPosition(position);
  toast('已导入 3 张并排开展开');
  for (const drawer of ['none', 'side-left', 'side-right']) {
    setCanvasDrawer(drawer === 'side-right' ? 'right' : 'left', drawer !== 'none');
    positionCanvasAvatar();
    // `none` is the id of no element, so it adds no box and stands for both drawers being closed.
    const shown = ['vd-rail', 'tb-user', 'canvas-noproject', drawer].flatMap((id) => document.getElementById(id) ?? []);
    const boxes = [...shown, ...document.querySelectorAll('.toast')].map((each) => each.getBoundingClientRect());
    // The comparisons are strict, so boxes that merely touch do not count as covering each other.
    const covered = boxes.filter((a) =>
      boxes.some((b) => a !== b && a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom),
    );
    expect(covered, drawer).toEqual([]);
  }
});

test('one drawer is open at a time, and the rail stands beside it', async () => {
  const wrap = part('canvas-wrap', HTMLElement);
  applyRailPosition('bottom');
  expect(wrap.className).toContain('rail-at-bottom');
  await userEvent.click(railButton('drawer-left'));
  // The rail starts 12 px after the drawer, which fits drawers 280 and 312 px wide.
  expect([spot('vd-rail').left, drawerBody('left').className]).toEqual([292, 'canvas-drawer open']);
  expect(wrap.className).not.toContain('rail-at-bottom');

  setCanvasDrawer('right', true);
  expect([spot('vd-rail').left, drawerBody('left').className]).toEqual([324, 'canvas-drawer']);
  // With `open` false the side does not matter: this closes the right drawer.
  setCanvasDrawer('left', false);
  expect(document.querySelector('.canvas-drawer.open, #drawer-scrim.on, .drawer-open')).toBeNull();
  expect(wrap.className).toContain('rail-at-bottom');

  await userEvent.click(railButton('drawer-left'));
  await userEvent.click(part('drawer-scrim', HTMLElement), { position: { x: 900, y: 300 } });
  expect(document.querySelector('.canvas-drawer.open')).toBeNull();
});

test('with the keyboard alone: along the rail, into the drawer and back', async () => {
  const field = document.createElement('input');
  field.id = 'search';
  // As search fields do.
  field.onkeydown = ({ key }) => key === 'Escape' && field.blur();
  drawerBody('left').replaceChildren(field);
  railButton('drawer-left').focus();
  // The arrows go round: up from the first button leads to the last, and down leads back. Enter
  // then opens the drawer and, as the rail had the visible focus, moves it to the drawer's body,
  // from where Tab reaches the field.
  await userEvent.keyboard('{ArrowUp}');
  expect(focused()).toBe('theme');
  await userEvent.keyboard('{ArrowDown}{Enter}{Tab}');
  expect(focused()).toBe('search');
  await userEvent.keyboard('{Escape}');
  expect([focused(), document.querySelector('.canvas-drawer.open')]).toEqual(['drawer-left', null]);
  await userEvent.keyboard('{ArrowDown}{End}{Tab}');
  expect(focused()).toBe('tb-user');
});

test('with the keyboard alone: the user menu gives the focus back, and Escape leaves the drawer for the next press', async () => {
  // The drawer opens first and stays open under the menu, so the first Escape must close the menu
  // alone.
  setCanvasDrawer('left', true);
  railButton('theme').focus();
  await userEvent.keyboard('{Tab}{Enter}');
  expect(focused()).toBe('um-help');
  await userEvent.keyboard('{ArrowUp}');
  expect(focused()).toBe('um-settings');
  await userEvent.keyboard('{Escape}');
  expect([isShown('user-menu'), focused(), drawerBody('left').className]).toEqual([
    false,
    'tb-user',
    'canvas-drawer open',
  ]);

  // An entry closes the menu before it runs its command, so the command already finds the focus on
  // the avatar. A failed check in here throws inside the command, where the test might not notice;
  // `toHaveReturned` below makes sure that it passed.
  run.mockImplementation(() => expect([isShown('user-menu'), focused()]).toEqual([false, 'tb-user']));
  await userEvent.keyboard('{Enter}{Enter}');
  expect(run).toHaveReturned();
  await userEvent.keyboard('{Escape}');
  expect(drawerBody('left').className).toBe('canvas-drawer');
});

test('the Escape that closes a drawer does nothing else', () => {
  // `dispatchEvent` gives false once a listener has prevented the default, which works only for a
  // cancelable event.
  const isTaken = () => !dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }));
  setCanvasDrawer('left', true);
  expect([isTaken(), isTaken()]).toEqual([true, false]);
});

test('after a click, Space belongs to the canvas again, also where the button shows something else by then', async () => {
  const icon = railButton('fit').querySelector('svg');
  // The command swaps the icon for a copy, so the element that was clicked may no longer be inside
  // the button when the focus is given up.
  run.mockImplementation(() => icon?.replaceWith(icon.cloneNode(true)));
  for (const button of [railButton('fit'), part('tb-user', HTMLElement)]) {
    await userEvent.click(button);
    await userEvent.keyboard('{Escape}');
    expect(document.activeElement).toBe(document.body);
  }
  expect(run).toHaveBeenCalledOnce();
});

test('the menu closes with a click elsewhere, and an entry that fails says why', async () => {
  await userEvent.click(part('tb-user', HTMLElement));
  // The name is inside the menu but is no entry, so a click on it leaves the menu open.
  await userEvent.click(part('um-name', HTMLElement));
  expect(isShown('user-menu')).toBe(true);
  await userEvent.click(part('canvas-mount', HTMLElement), { position: { x: 900, y: 300 } });
  expect(isShown('user-menu')).toBe(false);

  run.mockRejectedValue(new Error('磁盘已满'));
  await userEvent.click(part('tb-user', HTMLElement));
  await userEvent.click(part('um-settings', HTMLElement));
  await vi.waitFor(() => expect(part('toasts', HTMLElement).textContent).toContain('操作失败：磁盘已满'));
});
