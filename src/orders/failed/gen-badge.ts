import './gen-badge.css';
import type { CanvasNode } from '../../canvas/stage/canvas-node';
import { followClear } from '../../canvas/stage/clearing';
import { nodeById } from '../../canvas/stage/node-list';
import { seenRect } from '../../canvas/stage/scene/hand';
import { panelsWorld } from '../../canvas/stage/view/panels-world';
import { followView } from '../../canvas/stage/view/view';

/** From the upper left corner of the node. */
const INSET = 12;

/** Says how it is with what is made from a picture; there is one for the whole canvas. */
let badge: { nodeId: string; element: HTMLElement } | null = null;

export function startGenBadge(): void {
  followView('frame', positionGenBadge);
  followClear(clearGenBadge);
}

/**
 * Puts a few words on a node, in place of those on any other. Without a node there are none. Answers the function that takes
 * them away, unless others have come by then.
 */
export function setGenBadge(node: CanvasNode | null, text = '', color = ''): () => void {
  clearGenBadge();
  if (!node) return () => {};
  const element = document.createElement('span');
  element.className = 'gen-badge';
  element.textContent = text;
  element.style.color = color;
  panelsWorld().append(element);
  const shown = { nodeId: node.vdId, element };
  badge = shown;
  positionGenBadge();
  return () => {
    if (badge === shown) clearGenBadge();
  };
}

export function clearGenBadge(): void {
  badge?.element.remove();
  badge = null;
}

/** It follows its node, and goes with it. */
function positionGenBadge(): void {
  if (!badge) return;
  const node = nodeById(badge.nodeId);
  if (!node) {
    clearGenBadge();
    return;
  }
  const { x, y } = seenRect(node);
  badge.element.style.transform = `translate(${x + INSET}px, ${y + INSET}px)`;
}
