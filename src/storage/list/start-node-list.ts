/*
 * Builds the left drawer and connects the picture list to what can change it: mutations, the
 * selection, learned sizes and the phase of the canvas. All of these end in `renderNodeList`,
 * whose delay turns a burst into one drawing, save for leaving the open phase, which clears the
 * list at once.
 */
import { html, render } from 'lit-html';
import { followMutations } from '../../canvas/stage/after-mutation';
import { followSelection } from '../../canvas/stage/selection';
import { followLearnedSizes } from '../../canvas/stage/textures/applying';
import { isLargeProject } from '../../canvas/stage/textures/warm-up';
import { drawerBody, setCanvasDrawer } from '../../shell/chrome/drawers';
import { registerCommand } from '../../shell/keys/commands';
import { part } from '../../shell/page-elements';
import { registerShortcut } from '../../shell/settings/shortcuts';
import { canvasPhase, followPhase } from '../canvas/canvas-phase';
import { cleanupVirtualNodeList, renderNodeList, searchField, showNodeList } from './node-list';
import { pauseListThumbnailHydration } from './thumbnails';

/** Fills the left drawer with the pictures of the open project, and keeps it up to date. */
export function startNodeList(): void {
  render(
    html`
      <h2>资产库 <small>项目资源与可复用资产</small></h2>
      <section id="asset-project-view" aria-label="项目资源"></section>
      <details id="list-undone" class="history" open hidden></details>
      <details class="history">
        <summary>生成历史</summary>
        <div id="list-history"></div>
      </details>
    `,
    drawerBody('left'),
  );
  // Has to follow the render above, which creates the section looked up here.
  showNodeList(part('asset-project-view', HTMLElement));
  followMutations('list', renderNodeList);
  followSelection(renderNodeList);
  followLearnedSizes(renderNodeList);
  followPhase(() => {
    if (canvasPhase().is !== 'open') {
      cleanupVirtualNodeList();
      return;
    }
    // Comes before the list is drawn, so that its small pictures do not compete with those on the
    // canvas.
    if (isLargeProject()) pauseListThumbnailHydration();
    renderNodeList();
  });
  // With the keys that the drawer's button has.
  registerCommand({
    id: 'search-pictures',
    label: '搜索图片',
    keys: ['Ctrl+K'],
    // The drawer can show something else.
    when: () => searchField().checkVisibility(),
    // Opens the drawer first, then marks the old search text so that it can be typed over.
    run: () => {
      setCanvasDrawer('left', true);
      searchField().select();
    },
  });
  registerShortcut({ command: 'drawer-left', section: 'drawers' });
}
