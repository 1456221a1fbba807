import { registerCommand } from '../keys/commands';
import { openLayer } from '../keys/layers';
import { $, part } from '../page-elements';
import { scheduleCanvasAvatarPosition } from './canvas-avatar';
import { registerRailButton } from './rail';

/** `left` is the asset library's drawer, `right` the recipe's; both slide in from the canvas's left edge. */
type DrawerSide = 'left' | 'right';

const SIDES: readonly DrawerSide[] = ['left', 'right'];
/** Between the open drawer and the rail. */
const GAP = 12;
/** For a drawer that cannot be measured. */
const USUAL_WIDTH = { left: 240, right: 312 };

/** Takes the keys from the open drawer again. */
let letGo = () => {};

/** Opens one drawer, which closes the other; `open` false closes both, whatever `side` says. */
export function setCanvasDrawer(side: DrawerSide, open: boolean): void {
  if (open && !drawer(side)) return;
  const before = openDrawer();
  for (const each of SIDES) drawer(each)?.classList.toggle('open', open && each === side);
  $('drawer-scrim')?.classList.toggle('on', open);
  updateDrawerOffsets();
  letGo();
  if (!open) return;
  letGo = openLayer({ element: drawerBody(side), kind: 'panel', close: closeCanvasDrawers });
  // From here, Tab leads to what the drawer holds.
  if (!before && document.querySelector('#vd-rail :focus-visible')) drawerBody(side).focus();
}

/** What the drawer's button on the rail does. */
export function toggleCanvasDrawer(side: DrawerSide): void {
  setCanvasDrawer(side, openDrawer() !== side);
}

export function closeCanvasDrawers(): void {
  setCanvasDrawer('left', false);
}

/** Whether the drawer stands open. */
export function isDrawerOpen(side: DrawerSide): boolean {
  return openDrawer() === side;
}

/** The drawer's own element, an empty column as high as the canvas: whoever fills it lets it scroll. */
export function drawerBody(side: DrawerSide): HTMLElement {
  return part(`side-${side}`, HTMLElement);
}

/** Makes room for the rail beside an open drawer. */
export function updateDrawerOffsets(): void {
  const rail = $('vd-rail');
  if (!rail) return;
  const side = openDrawer();
  // Measured first: between the class and the offset, the rail would have no place to glide from.
  const width = side && (drawer(side)?.offsetWidth || USUAL_WIDTH[side]);
  rail.classList.toggle('drawer-open', side !== undefined);
  // What makes room for the rail goes by this: a style that looked for it anew at every change would cost much.
  document.documentElement.dataset.rail = side ? 'drawer' : rail.dataset.pos;
  if (width) rail.style.setProperty('--rail-drawer-offset', `${width + GAP}px`);
  else rail.style.removeProperty('--rail-drawer-offset');
  $('canvas-wrap')?.classList.toggle('rail-at-bottom', rail.dataset.pos === 'bottom' && !side);
  scheduleCanvasAvatarPosition(260);
}

export function startDrawers(): void {
  registerCommand({
    id: 'drawer-left',
    label: '资产库',
    icon: 'assets',
    keys: ['Ctrl+K'],
    run: () => toggleCanvasDrawer('left'),
  });
  registerRailButton({ command: 'drawer-left', section: 'drawers' });
  $('drawer-scrim')?.addEventListener('click', closeCanvasDrawers);
}

function openDrawer(): DrawerSide | undefined {
  return SIDES.find((side) => drawer(side)?.classList.contains('open'));
}

function drawer(side: DrawerSide): HTMLElement | null {
  return $(`side-${side}`);
}
