import { followClear } from '../clearing';
import { wrap } from '../stage';
import { createPopupMenu, type PopupMenu } from './popup-menu';

export type { MenuEntry } from './popup-menu';

let menu: PopupMenu | undefined;

/** Opens the canvas's one menu at a point of the page. */
export const placeCtx: PopupMenu['open'] = (...what) => {
  if (!menu) {
    menu = createPopupMenu(wrap(), 'ctxmenu', '画布菜单');
    followClear(hideCtx);
  }
  menu.open(...what);
};

export function hideCtx(): void {
  menu?.close();
}
