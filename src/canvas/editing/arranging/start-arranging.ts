/*
 * Offers the arranging of nodes to the rest of the program: as commands, as a button on the rail,
 * as lines in the lists of shortcuts and key hints, and in the canvas menu. The arranging itself
 * is done by the imported functions. Commands are registered first, and the button, the align
 * shortcuts and the menu entry then refer to them by id, so an id changed in one place has to be
 * changed in the others.
 */
import { html } from 'lit-html';
import { registerRailButton } from '../../../shell/chrome/rail';
import { registerCommand } from '../../../shell/keys/commands';
import { registerShortcut } from '../../../shell/settings/shortcuts';
import { resetCanvasInputState } from '../../stage/input/input';
import { registerKeyHint } from '../../stage/input/key-hints';
import { commandEntry, registerCanvasMenu } from '../../stage/menu/menu-offers';
import { selection } from '../../stage/selection';
import { alignSelectedNodes, arrangeableNodes, arrangeCanvas, autoLayoutGraph } from './arrange';
import { arrangePipelineStages } from './by-stages';

/** Lets the user put nodes in order. */
export function startArranging(): void {
  // What is being dragged stays where it has come to, as a step of its own.
  const settled = (arrange: () => void) => () => {
    // Comes before `arrange`, which has to start from where the nodes have settled and not from
    // the middle of a drag.
    resetCanvasInputState();
    arrange();
  };
  // A function, so that the selection is read when it is asked for and not once at the start. A
  // single node has nothing to be aligned with.
  const isChoice = () => selection().length > 1;
  registerCommand({ id: 'arrange', label: '自动整理节点', icon: 'arrange', run: settled(arrangeCanvas) });
  // The nodes are gathered inside the callback, so each run takes those that are there by then.
  registerCommand({
    id: 'arrange-all',
    label: '自动整理全部节点',
    icon: 'arrange',
    run: settled(() => autoLayoutGraph(arrangeableNodes())),
  });
  registerCommand({
    id: 'arrange-network',
    label: '跟随整理',
    keys: ['F'],
    once: true,
    run: settled(arrangePipelineStages),
  });
  registerCommand({
    id: 'align-up',
    label: '向上对齐',
    keys: ['ArrowUp', 'Shift+ArrowUp'],
    when: isChoice,
    once: true,
    run: settled(() => alignSelectedNodes('up')),
  });
  registerCommand({
    id: 'align-left',
    label: '向左对齐',
    keys: ['ArrowLeft', 'Shift+ArrowLeft'],
    when: isChoice,
    once: true,
    run: settled(() => alignSelectedNodes('left')),
  });
  registerRailButton({ command: 'arrange', section: 'arrange' });
  // Names no command, unlike the two below, and so brings its own words for the action.
  registerShortcut({
    section: 'arranging',
    before: 'fit',
    action: '跟随整理连通网络',
    keys: html`<kbd>F</kbd>（以选中节点为锚点，上游向左、下游向右）`,
  });
  registerShortcut({ command: 'align-up', section: 'arranging', keys: html`<kbd>↑</kbd>（顶边对齐并统一横向间距）` });
  registerShortcut({
    command: 'align-left',
    section: 'arranging',
    keys: html`<kbd>←</kbd>（整列左对齐，保持纵向等间距）`,
  });
  registerKeyHint({ section: 'arranging', keys: html`<kbd>F</kbd>`, text: '跟随整理' });
  registerKeyHint({ section: 'aligning', keys: html`<kbd>↑</kbd><kbd>←</kbd>`, text: '对齐' });
  registerCanvasMenu(() => [{ ...commandEntry('arrange-all'), section: 'view', before: 'lines' }]);
}
