import { registerNodeMenu } from '../../stage/menu/menu-offers';
import { selection } from '../../stage/selection';
import { showAddNodeMenu, showAddUpstreamNodeMenu } from './add-node-menus';
import { startConnectionDrag } from './connection-drag';
import { canEnd, connectAll } from './pairs';

/** Lets the user draw edges from one node to another, and make the node that is still missing. */
export function startConnecting(): void {
  startConnectionDrag({ out: showAddNodeMenu, in: showAddUpstreamNodeMenu });
  // The same without a drag, also by key.
  registerNodeMenu('all', (end) => {
    const others = selection().filter((node) => node !== end);
    const when = others.some((node) => canEnd(node, end, 'out'));
    const run = () => connectAll({ nodes: others, side: 'out' }, end);
    return [{ section: 'next', id: 'links', label: '将所选节点连接到此', when, run }];
  });
}
