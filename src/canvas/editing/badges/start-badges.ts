import { nodeFromTarget } from '../../stage/node-kinds';
import { placedBadges } from '../../stage/scene/badges';
import { mount, stage } from '../../stage/stage';
import { contains } from '../../stage/view/boxes';
import { stagePoint } from '../../stage/view/view';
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
