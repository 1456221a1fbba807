import { showAddNodeMenu, showAddUpstreamNodeMenu } from './add-node-menus';
import { startConnecting as startConnectionDrag } from './connection-drag';
import { offerPictureInput } from './picture-input';

/** Lets the user draw edges from one node to another, and make the node that is still missing. */
export function startConnecting(): void {
  startConnectionDrag({ out: showAddNodeMenu, in: showAddUpstreamNodeMenu });
  offerPictureInput();
}
