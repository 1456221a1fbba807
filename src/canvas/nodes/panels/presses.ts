import { selection } from '../../engine/selection';
import { startGraphDrag } from '../connecting/connection-drag';
import { startPointerNodeDrag } from '../dragging/pointer-drag';
import { showNodeMenu } from '../menus/node-menu';
import { select, toggleNodeSelection } from '../selection/selection';
import type { OpenPanel } from './open-panels';
import { sideOf } from './ports';

/** A press on a panel is one on its node: it selects, the head drags, ports begin edges, the right button opens the menu. */
export function bindPresses(panel: OpenPanel): void {
  const selectAlone = () => {
    // Whoever works in a panel leaves the other selected ones selected.
    if (!selection().includes(panel.node)) select(panel.node);
  };
  panel.element.addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || event.ctrlKey || event.metaKey) return;
    selectAlone();
    const port = panel.ports.find((each) => each === event.target);
    if (port) startGraphDrag(panel.node, sideOf(port), event);
    else if (isOnHead(event)) startPointerNodeDrag(panel.node, event);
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
