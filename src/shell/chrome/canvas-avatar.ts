import { clamp } from '../../contract/numbers';
import { $, isShown } from '../page-elements';

/** Between the rail and the avatar, and between the avatar and the canvas's edges. */
const GAP = 12;
/** Between the avatar and its menu, and between the menu and the canvas's edges. */
const MENU_GAP = 8;
const SMALLEST = 32;
const LARGEST = 72;

let followUntil = 0;
let following = false;

/** Sizes the avatar like the rail is thick, and puts it beside the rail; its menu comes along. */
export function positionCanvasAvatar(): void {
  const [wrap, rail, avatar] = [$('canvas-wrap'), $('vd-rail'), $('tb-user')];
  if (!wrap || !rail || !avatar) return;
  const area = wrap.getBoundingClientRect();
  const box = rail.getBoundingClientRect();
  // The app is not on the screen.
  if (Math.min(area.width, area.height, box.width, box.height) < 1) return;

  const position = rail.dataset.pos;
  const isColumn = rail.classList.contains('drawer-open') || position === 'left' || position === 'right';
  const size = clamp(Math.round(isColumn ? box.width : box.height), SMALLEST, LARGEST);
  const middle = { x: box.x - area.x + (box.width - size) / 2, y: box.y - area.y + (box.height - size) / 2 };
  const before = box.left - area.left - GAP - size;
  const after = box.right - area.left + GAP;
  const below = box.bottom - area.top + GAP;

  let [x, y] = [after, middle.y];
  if (isColumn && below + size <= area.height - GAP) [x, y] = [middle.x, below];
  else if (isColumn && position === 'right') x = before;

  if (avatar.offsetWidth !== size) Object.assign(avatar.style, { width: `${size}px`, height: `${size}px` });
  avatar.style.left = `${clamp(Math.round(x), GAP, Math.round(area.width - size - GAP))}px`;
  avatar.style.top = `${clamp(Math.round(y), GAP, Math.round(area.height - size - GAP))}px`;
  positionUserMenu();
}

/** Puts the open menu above the avatar, or below it where there is no room. */
export function positionUserMenu(): void {
  const [wrap, avatar, menu] = [$('canvas-wrap'), $('tb-user'), $('user-menu')];
  if (!wrap || !avatar || !menu || !isShown('user-menu')) return;
  const width = menu.offsetWidth || 190;
  const height = menu.offsetHeight || 220;
  const above = avatar.offsetTop - height - MENU_GAP;
  const top = above < MENU_GAP ? avatar.offsetTop + avatar.offsetHeight + MENU_GAP : above;
  menu.style.left = `${clamp(avatar.offsetLeft, MENU_GAP, wrap.clientWidth - width - MENU_GAP)}px`;
  menu.style.top = `${clamp(top, MENU_GAP, wrap.clientHeight - height - MENU_GAP)}px`;
}

/** Keeps the avatar beside the rail, frame by frame, for so many milliseconds; a later end wins over an earlier one. */
export function scheduleCanvasAvatarPosition(duration = 240): void {
  followUntil = Math.max(followUntil, performance.now() + duration);
  if (following) return;
  following = true;
  // Its own transition would lag behind the rail's.
  $('tb-user')?.classList.add('following');
  requestAnimationFrame(follow);
}

/** Lets the avatar follow whatever moves the rail. */
export function followCanvasAvatar(): void {
  const [wrap, rail] = [$('canvas-wrap'), $('vd-rail')];
  if (!wrap || !rail) return;
  addEventListener('resize', () => scheduleCanvasAvatarPosition(160));
  const followRail = ({ type, target, propertyName }: TransitionEvent) => {
    if (target !== rail || !['left', 'top', 'transform'].includes(propertyName)) return;
    scheduleCanvasAvatarPosition(type === 'transitionrun' ? undefined : 80);
  };
  rail.addEventListener('transitionrun', followRail);
  rail.addEventListener('transitionend', followRail);
  const sizes = new ResizeObserver(() => {
    // At once, or the first picture of the app would show the avatar in a corner.
    positionCanvasAvatar();
    scheduleCanvasAvatarPosition(100);
  });
  sizes.observe(rail);
  sizes.observe(wrap);
  scheduleCanvasAvatarPosition(420);
}

function follow(now: number): void {
  positionCanvasAvatar();
  if (now < followUntil) {
    requestAnimationFrame(follow);
    return;
  }
  following = false;
  $('tb-user')?.classList.remove('following');
}
