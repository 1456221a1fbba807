/*
 * Makes sure that the node is selected, then gathers its entries and places them as a menu at a
 * point of the window.
 */
import type { CanvasNode } from '../../stage/canvas-node';
import { placeCtx } from '../../stage/menu/menu';
import { nodeMenu } from '../../stage/menu/menu-offers';
import { selection } from '../../stage/selection';
import { addNodeEntry } from '../connecting/add-node-menus';
import { select } from '../selection/selection';

/** Within several selected nodes, a right click leaves them selected. */
export function showNodeMenu(clientX: number, clientY: number, node: CanvasNode, byKey = false): void {
  if (!selection().includes(node)) select(node);
  const entries = nodeMenu(node);
  // Only a menu opened by key also offers to add a node, and that alone is enough to open it.
  const next = byKey && addNodeEntry(clientX, clientY, node);
  if (next) entries.push('line', next);
  if (entries.length > 0) placeCtx(clientX, clientY, entries, { byKey });
}
