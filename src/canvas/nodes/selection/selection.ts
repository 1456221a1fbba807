import type { CanvasNode } from '../../engine/node-kinds';
import { changeSelection } from '../../engine/selection';
import { transformer } from '../../engine/stage';

/** Selects exactly these nodes, and brings them before all others. */
export function select(nodes: readonly CanvasNode[]): void {
  for (const node of nodes) node.moveToTop();
  transformer().nodes([...nodes]);
  transformer().moveToTop();
  changeSelection(nodes);
}
