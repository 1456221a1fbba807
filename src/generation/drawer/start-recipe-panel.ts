import { html, render } from 'lit-html';
import { followMutations } from '../../canvas/stage/after-mutation';
import { followNodeWork } from '../../canvas/stage/node-work/node-work';
import { followSelection, selection } from '../../canvas/stage/selection';
import { drawerBody, isDrawerOpen, toggleCanvasDrawer } from '../../shell/chrome/drawers';
import { registerRailButton } from '../../shell/chrome/rail';
import { letGoAfterMouse } from '../../shell/keys/after-mouse';
import { registerCommand } from '../../shell/keys/commands';
import { replaceRecipe } from '../recipes/current-recipe';
import { renderGenPanel } from './recipe-panel';

/** In milliseconds. */
const REST = 120;

let timer: ReturnType<typeof setTimeout> | undefined;

/** Fills the right drawer with the live recipe, and keeps it up to date. */
export function startRecipePanel(): void {
  const drawer = drawerBody('right');
  render(html`<h2>配方生成</h2><div id="gen-scroll"></div>`, drawer);
  letGoAfterMouse(drawer);
  // The engines can have been set up meanwhile.
  drawer.addEventListener('pointerenter', drawSoon);
  registerCommand({
    id: 'drawer-right',
    label: '配方生成',
    icon: 'generate',
    run: () => toggleCanvasDrawer('right'),
  });
  registerRailButton({ command: 'drawer-right', section: 'drawers' });
  followSelection(drawSoon);
  followMutations('list', drawSoon);
  followNodeWork((work) => {
    const node = work.node();
    if (node && selection().includes(node)) drawSoon();
  });
  addEventListener('project-opened', () => replaceRecipe(null));
  for (const news of ['project-opened', 'project-ready', 'project-closed']) addEventListener(news, drawSoon);
  renderGenPanel();
}

/** Changes come in bursts. A drawer that nobody sees waits for the end of each, and does not hold up a selection. */
function drawSoon(): void {
  clearTimeout(timer);
  timer = setTimeout(renderGenPanel, isDrawerOpen('right') ? 0 : REST);
}
