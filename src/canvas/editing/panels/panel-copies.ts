import type { CanvasNode } from '../../stage/canvas-node';
import { panelsWorld } from '../../stage/view/panels-world';
import { persistentNodePanels } from './open-panels';
import { refreshMarks } from './ports';

/** Shows copies of these nodes' panels exactly over them. Moved and removed as one. */
export function copyPanels(nodes: readonly CanvasNode[]): HTMLElement {
  const layer = document.createElement('div');
  Object.assign(layer, { className: 'node-panels', inert: true });
  for (const { vdId } of nodes) {
    const panel = persistentNodePanels.get(vdId);
    // One that has been left out can be dragged into view.
    if (panel) refreshMarks(panel);
    const copy = panel?.element.cloneNode(true);
    if (!(copy instanceof HTMLElement)) continue;
    copy.removeAttribute('id');
    copy.removeAttribute('data-node-id');
    Object.assign(copy.style, { contentVisibility: '', visibility: '' });
    layer.append(copy);
  }
  panelsWorld().append(layer);
  return layer;
}
