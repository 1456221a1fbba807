import { type CanvasNode, nodeFromTarget } from '../engine/node-kinds';
import { transformer } from '../engine/stage';

const followers: (() => void)[] = [];

/** The selected nodes: those that have the handles. */
export function selection(): CanvasNode[] {
  return transformer()
    .nodes()
    .flatMap((node) => nodeFromTarget(node) ?? []);
}

/** Selects exactly these nodes, and brings them before all others. */
export function select(nodes: readonly CanvasNode[]): void {
  for (const node of nodes) node.moveToTop();
  transformer().nodes([...nodes]);
  transformer().moveToTop();
  for (const run of followers) run();
}

/** `run` is called whenever other nodes are selected. */
export function followSelection(run: () => void): void {
  followers.push(run);
}
