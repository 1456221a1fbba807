import { selection } from '../../engine/selection';
import { startPointerNodeDrag } from '../dragging/pointer-drag';
import { showNodeMenu } from '../menus/node-menu';
import { select, toggleNodeSelection } from '../selection/selection';
import type { OpenPanel } from './open-panels';

/** A press on a panel is one on its node: it selects, the head drags, the right button opens the menu. */
export function bindPresses(panel: OpenPanel): void {
  const selectAlone = () => {
    // Whoever works in a panel leaves the other selected ones selected.
    if (!selection().includes(panel.node)) select(panel.node);
  };
  panel.element.addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || event.ctrlKey || event.metaKey) return;
    selectAlone();
    if (isOnHead(event)) startPointerNodeDrag(panel.node, event);
  });
  panel.element.addEventListener('click', ({ ctrlKey, metaKey }) => {
    if (ctrlKey || metaKey) toggleNodeSelection(panel.node);
    else selectAlone();
  });
  panel.element.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    if (!event.altKey) showNodeMenu(event.clientX, event.clientY, panel.node);
  });
}

function isOnHead({ target }: Event): boolean {
  return target instanceof Element && !!target.closest('.ni-head') && !target.closest('button');
}
