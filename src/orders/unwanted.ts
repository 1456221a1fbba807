import { isOnCanvas } from '../canvas/kinds/groups/group-node';
import { cancelNodeWork, type OngoingWork } from '../canvas/stage/node-work/node-work';

/**
 * Right before something is paid for: ends the work when its node has been deleted, and with it the button that cancels it.
 * Only where the project is open is that known.
 */
export function cancelIfDeleted({ scope, nodeId }: Pick<OngoingWork, 'scope' | 'nodeId'>): void {
  if (scope.isOpen() && !isOnCanvas(nodeId)) cancelNodeWork(nodeId);
}
