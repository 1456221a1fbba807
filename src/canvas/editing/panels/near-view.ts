import type { CanvasNode } from '../../stage/canvas-node';
import { seenRect } from '../../stage/scene/hand';
import { rectIntersects } from '../../stage/view/boxes';
import { seenWorld } from '../../stage/view/on-screen';
import { isMoving } from '../../stage/view/view';
import type { OpenPanel } from './open-panels';
import { refreshMarks } from './ports';

/** Around the view, in pixels: a panel's glow is seen before the panel itself. What lies farther off is painted for nobody. */
const MARGIN = 40;

/** While the view moves, panels that have just left it stay: it may come back. */
const MARGIN_ON_THE_WAY = 300;

/** Answers whether a node lies in view or close by, as the view is now. */
export function nearView(margin = MARGIN): (node: CanvasNode) => boolean {
  const near = seenWorld(-margin);
  return (node) => rectIntersects(seenRect(node), near);
}

/**
 * Leaves out panels that are out of view: the browser would lay out and paint all of them in each frame of a pan. They
 * keep what is scrolled in them. Tab leads from the panel in use to those beside it, wherever they lie.
 */
export function leaveOutFarPanels(panels: Iterable<OpenPanel>): void {
  const [isNear, isStaying] = [nearView(), nearView(isMoving() ? MARGIN_ON_THE_WAY : MARGIN)];
  const used = document.activeElement?.closest('.vd-node-panel');
  const inReach = [used, used?.previousElementSibling, used?.nextElementSibling];
  for (const panel of panels) {
    const { node, element } = panel;
    const isHidden = isLeftOut(panel);
    const isShown = inReach.includes(element) || (isHidden ? isNear : isStaying)(node);
    if (isShown !== isHidden) continue;
    const kept = isShown ? '' : 'hidden';
    // The one leaves out what stands on it, the other its frame.
    Object.assign(element.style, { contentVisibility: kept, visibility: kept });
    if (isShown) refreshMarks(panel);
  }
}

function isLeftOut({ element }: OpenPanel): boolean {
  return element.style.contentVisibility === 'hidden';
}

/** Those of panels that are left out are brought up to date when these come back: each would be styled anew for nobody. */
export function refreshShownMarks(panels: Iterable<OpenPanel>): void {
  for (const panel of panels) if (!isLeftOut(panel)) refreshMarks(panel);
}
