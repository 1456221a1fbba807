/*
 * Lets the pieces of a card's face that have a `press` act as buttons, though they are only
 * painted and have no shapes of their own on the stage. A press, the pointer's movement and a
 * query for an area each bring world coordinates into the card's units and test them against
 * `faceOf`. Cards too small to read have no controls.
 */
import './controls.css';
import { guarded } from '../../shell/guarded';
import type { CanvasNode } from '../stage/canvas-node';
import { claimPress, suppressNextStageClick } from '../stage/input/input';
import { nodeFromTarget } from '../stage/node-kinds';
import { canvasNodes } from '../stage/node-list';
import { stage, wrap } from '../stage/stage';
import { type Box, boxBetween, contains, fastVisualNodeRect, rectIntersects } from '../stage/view/boxes';
import { clientToWorld, type Point } from '../stage/view/view';
import { faceOf } from './card';
import { isLegible } from './paint-pieces';
import type { Piece } from './pieces';

/** What stands on a card to be pressed does its work, and neither selects nor drags the card. */
export function startCardControls(): void {
  claimPress('control', ({ event, node, world }) => {
    // Anything but the main button on a control returns false, which leaves the press unclaimed.
    const press = event.button === 0 && controlAt(node, world)?.press;
    if (!press) return false;
    event.preventDefault();
    suppressNextStageClick();
    void guarded(() => press(event.detail === 2));
    return true;
  });
  stage().on('mousemove', ({ evt, target }) => {
    const control = controlAt(nodeFromTarget(target), clientToWorld(evt.clientX, evt.clientY));
    wrap().classList.toggle('over-control', !!control);
  });
}

/** Whether something to be pressed stands on a card in this part of the world. */
export function isControlIn(area: Box): boolean {
  const isThere = (node: CanvasNode) => {
    // Pieces are measured in card units, so the area's corners go back through the card's own
    // transform.
    const [from, to] = [area, { x: area.x + area.width, y: area.y + area.height }].map((corner) =>
      node.getTransform().copy().invert().point(corner),
    ) as [Point, Point];
    return faceOf(node).some((piece) => piece.press && rectIntersects(piece, boxBetween(from, to)));
  };
  return canvasNodes().some(
    (node) =>
      rectIntersects(fastVisualNodeRect(node), area) && isLegible(Math.abs(node.getAbsoluteScale().x)) && isThere(node),
  );
}

function controlAt(node: CanvasNode | null, world: Point): Piece | undefined {
  if (!node || !isLegible(Math.abs(node.getAbsoluteScale().x))) return undefined;
  const point = node.getTransform().copy().invert().point(world);
  // The face lists the lowest piece first, so the last match is the uppermost control.
  return faceOf(node).findLast((piece) => piece.press && contains(piece, point));
}
