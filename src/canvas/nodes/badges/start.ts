import { nodeFromTarget } from '../../engine/node-kinds';
import { placedBadges } from '../../engine/scene/badges';
import { mount, stage } from '../../engine/stage';
import { contains } from '../../engine/view/boxes';
import { stagePoint } from '../../engine/view/view';
import { startCameraNumbers } from './camera-numbers';
import { startSelectionOrder } from './selection-order';

/** Nodes have small marks, which say what they mean when the pointer rests on them. */
export function startBadges(): void {
  // Who selects a camera sees its number stay where it is.
  startCameraNumbers();
  startSelectionOrder();
  stage().on('mousemove', ({ evt, target }) => {
    const node = nodeFromTarget(target);
    const point = stagePoint(evt);
    const badge = node && placedBadges(node).find(({ box }) => contains(box, point))?.badge;
    const tip = badge?.tip ?? '';
    if (mount().title !== tip) mount().title = tip;
  });
}
