import { clamp } from '../../../contract/numbers';
import { registerCommand } from '../../../shell/keys/commands';
import { followRightClicks } from '../../stage/input/input';
import { placeCtx } from '../../stage/menu/menu';
import { canvasMenu } from '../../stage/menu/menu-offers';
import { selection } from '../../stage/selection';
import { wrap } from '../../stage/stage';
import { clientToWorld } from '../../stage/view/view';
import { showNodeMenu } from './node-menu';

/** A right click opens the menu of the node under the pointer, or that of the empty canvas; so does the key for menus. */
export function startMenus(): void {
  followRightClicks(({ event: { clientX, clientY }, node }) => {
    if (node) showNodeMenu(clientX, clientY, node);
    else placeCtx(clientX, clientY, canvasMenu(clientToWorld(clientX, clientY)));
  });
  registerCommand({ id: 'menu', label: '打开菜单', keys: ['ContextMenu', 'Shift+F10'], run: showMenuByKey });
}

/** In the middle of the first selected node, as far as it can be seen, or of the canvas. */
function showMenuByKey(): void {
  const area = wrap().getBoundingClientRect();
  const [node] = selection();
  const { x, y, width, height } = node?.getClientRect() ?? { x: 0, y: 0, width: area.width, height: area.height };
  const clientX = area.left + clamp(x + width / 2, 0, area.width);
  const clientY = area.top + clamp(y + height / 2, 0, area.height);
  if (node) showNodeMenu(clientX, clientY, node, true);
  else placeCtx(clientX, clientY, canvasMenu(), { byKey: true });
}
