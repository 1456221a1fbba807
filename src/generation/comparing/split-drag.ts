import { afterMutation } from '../../canvas/stage/after-mutation';
import { claimPress, registerGesture, suppressNextStageClick } from '../../canvas/stage/input/input';
import { redrawNodes } from '../../canvas/stage/scene/redrawing-nodes';
import { clientToWorld, type Point } from '../../canvas/stage/view/view';
import { isOnSplit } from './compare-card';
import { type CompareNode, isCompareNode, withinCard } from './compare-node';

let dragging: AbortController | null = null;

/** Moves the line that parts the two pictures. */
export function setCompareSplit(card: CompareNode, split: number): void {
  card.vdCompare.split = withinCard(split);
  redrawNodes([card]);
}

/** The line between the two pictures is dragged by itself, and the card by everything else. It is saved, and no undo step. */
export function startSplitDrag(): void {
  claimPress('control', ({ event, node, world }) => {
    if (event.button !== 0 || event.ctrlKey || !isCompareNode(node) || !isOnSplit(node, within(node, world)))
      return false;
    suppressNextStageClick();
    follow(node);
    return true;
  });
  registerGesture({ cancel: () => dragging?.abort() });
}

function follow(card: CompareNode): void {
  dragging?.abort();
  const drag = new AbortController();
  dragging = drag;
  const move = ({ clientX, clientY }: PointerEvent) =>
    setCompareSplit(card, within(card, clientToWorld(clientX, clientY)).x / card.width());
  addEventListener('pointermove', move, { capture: true, signal: drag.signal });
  addEventListener('pointerup', () => drag.abort(), { capture: true, signal: drag.signal });
  drag.signal.addEventListener('abort', () => {
    if (card.getStage()) afterMutation();
  });
}

/** A point of the world in the card's own units. */
function within(card: CompareNode, point: Point): Point {
  return card.getTransform().copy().invert().point(point);
}
